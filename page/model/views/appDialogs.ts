import type { StoreTools } from '../store/storeActions';

/** The one dialog that the page asks for; `resolve` receives the answer. */
export interface AppDialogRequest {
  kind: 'notice' | 'prompt' | 'confirm' | 'choice';
  title: string;
  message?: string;
  /** Above the field of a prompt. */
  label?: string;
  /** The text that a prompt starts with. */
  value?: string;
  confirmLabel?: string;
  cancelLabel?: string;
  /** A further button of a confirmation, between the others. It makes the answer "other". */
  otherLabel?: string;
  danger?: boolean;
  choices?: AppDialogChoice[];
  resolve?: (answer: unknown) => void;
}

/** `id` is the answer. */
interface AppDialogChoice {
  id: string;
  label: string;
  color?: string;
}

type Wording = Pick<AppDialogRequest, 'message' | 'confirmLabel' | 'danger'>;

export interface AppDialogActions {
  /** A notice that stays until it is closed. */
  showNotice(title: string, message?: string): void;
  /** The text, or null when cancelled. */
  askPrompt(
    title: string,
    options?: Pick<AppDialogRequest, 'label' | 'value' | 'confirmLabel'>,
  ): Promise<string | null>;
  askConfirm(title: string, options?: Wording & { cancelLabel?: string }): Promise<boolean>;
  /** A confirmation with another way to go on; null when cancelled. */
  askConfirmOther(
    title: string,
    options: Wording & { otherLabel: string },
  ): Promise<'confirmed' | 'other' | null>;
  /** The id of the choice, or null when cancelled. */
  askChoice(
    title: string,
    choices: AppDialogChoice[],
    options?: { message?: string },
  ): Promise<string | null>;
  /** Closes the dialog with the answer. */
  closeAppDialog(answer?: unknown): void;
}

export function appDialogActions({ get, guardedUpdate }: StoreTools): AppDialogActions {
  /** A dialog that another one replaces counts as cancelled. */
  function show(request: AppDialogRequest) {
    const replaced = get().appDialog;
    guardedUpdate({ appDialog: request });
    replaced?.resolve?.(null);
  }
  const ask = (request: AppDialogRequest) => new Promise<unknown>((resolve) => show({ ...request, resolve }));
  const textOrNull = (answer: unknown) => (typeof answer === 'string' ? answer : null);

  return {
    showNotice: (title, message) => show({ kind: 'notice', title, message }),
    askPrompt: async (title, { value = '', ...options } = {}) =>
      textOrNull(await ask({ ...options, kind: 'prompt', title, value })),
    askConfirm: async (title, options) => (await ask({ ...options, kind: 'confirm', title })) === true,
    async askConfirmOther(title, options) {
      const answer = await ask({ ...options, kind: 'confirm', title });
      return answer === true ? 'confirmed' : answer === 'other' ? 'other' : null;
    },
    askChoice: async (title, choices, options) =>
      textOrNull(await ask({ ...options, kind: 'choice', title, choices })),
    closeAppDialog(answer) {
      const closed = get().appDialog;
      guardedUpdate({ appDialog: null });
      closed?.resolve?.(answer);
    },
  };
}
