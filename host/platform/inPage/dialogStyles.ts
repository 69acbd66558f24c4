/** The application's look, for dialogs that cannot read the page's styles. */
export const DIALOG_STYLES = `
:host {
  position: fixed; width: 0; height: 0;
  --text: #1F232B; --text2: #434956; --text3: #5D6472;
  --ground: #FFFFFF; --ground2: #F8F9FB; --hover: #EFF1F5; --pressed: #E3E7ED;
  --line1: #CBD0D9; --line2: #E1E4EA; --strong: #858C9B;
  --brand: #2E54C8; --brandHover: #2A4FB0; --brandText: #2E54C8; --tint: #EDF1FD; --focus: #2E54C8;
  --danger: #C50F1F; --dangerHover: #B10E1C; --dangerText: #B10E1C; --warningText: #BC4B09;
  --shadow: 0 10px 30px rgba(24,32,52,.18), 0 0 1px rgba(24,32,52,.22);
  color-scheme: light;
}
:host([data-theme=dark]) {
  --text: #E8EBF0; --text2: #BDC3CE; --text3: #979EAC;
  --ground: #1F232B; --ground2: #1A1D24; --hover: #2A2F39; --pressed: #181B21;
  --line1: #434A57; --line2: #2F343F; --strong: #717988;
  --brand: #3A60C4; --brandHover: #4E73DC; --brandText: #8FAAF2; --tint: #25304D; --focus: #A7BCF6;
  --dangerText: #F1707B; --warningText: #FAA06B;
  --shadow: 0 12px 36px rgba(0,0,0,.55);
  color-scheme: dark;
}
* { box-sizing: border-box; scrollbar-width: thin; scrollbar-color: var(--line1) transparent; }
h2, p { margin: 0; }
h2 { font-size: 15px; line-height: 20px; font-weight: 600; }

dialog {
  font: 13px/18px 'Segoe UI', system-ui, -apple-system, sans-serif;
  color: var(--text); background: var(--ground);
  border: 1px solid var(--line1); border-radius: 8px; box-shadow: var(--shadow);
  padding: 16px; max-width: calc(100% - 48px); max-height: calc(100% - 48px);
  user-select: none; cursor: default;
}
dialog[open] { display: flex; flex-direction: column; gap: 12px; animation: appear 150ms ease-out; }
dialog::backdrop { background: rgba(0,0,0,.4); }
@keyframes appear { from { opacity: 0; } }
@media (prefers-reduced-motion: reduce) { dialog[open] { animation: none; } }

.icon { width: 16px; height: 16px; flex: none; fill: none; stroke: currentColor; stroke-width: 1.1;
  stroke-linecap: round; stroke-linejoin: round; }

button {
  font: inherit; font-weight: 600; color: var(--text); background: var(--ground);
  border: 1px solid var(--line1); border-radius: 4px; cursor: inherit;
}
button:hover { background: var(--hover); }
button:active { background: var(--pressed); }
:focus-visible { outline: 2px solid var(--focus); outline-offset: 1px; }
.buttons { display: flex; justify-content: flex-end; align-items: center; gap: 8px; }
.buttons button { height: 32px; min-width: 96px; padding: 0 12px; flex: none; }
.buttons .primary { color: #FFFFFF; background: var(--brand); border-color: transparent; }
.buttons .primary:hover { background: var(--brandHover); }
.buttons .danger { color: #FFFFFF; background: var(--danger); border-color: transparent; }
.buttons .danger:hover { background: var(--dangerHover); }

.note { color: var(--dangerText); font-size: 12px; line-height: 16px; user-select: text; }
.buttons .note { flex: 1; min-width: 0; }
label { display: flex; flex-direction: column; gap: 4px; font-size: 12px; line-height: 16px; color: var(--text2); }
select { text-overflow: ellipsis; }
input, select {
  font: inherit; font-size: 13px; color: var(--text); background: var(--ground); height: 28px; padding: 0 8px;
  border: 1px solid var(--line1); border-bottom-color: var(--strong); border-radius: 4px;
}
input:focus { outline: none; border-bottom-color: var(--brandText); box-shadow: inset 0 -1px var(--brandText); }

.message { width: 460px; }
.heading { display: flex; gap: 8px; }
.heading .icon { width: 18px; height: 18px; margin-top: 1px; color: var(--brandText); }
.heading .icon.warning { color: var(--warningText); }
.heading .icon.error { color: var(--dangerText); }
.text { display: flex; flex-direction: column; gap: 8px; padding-left: 26px; overflow: auto; overflow-wrap: anywhere;
  white-space: pre-wrap; user-select: text; }
.strong { font-weight: 600; }

.files { width: 800px; height: 560px; }
.bar { display: flex; gap: 6px; align-items: center; }
.plain { display: flex; align-items: center; gap: 6px; flex: none; height: 26px; padding: 0 5px; border-color: transparent;
  font-size: 12px; font-weight: 400; }
.trail { display: flex; flex: 1; align-items: center; min-width: 0; overflow: auto hidden; scrollbar-width: none; }
.trail .icon { color: var(--text3); width: 14px; }
.trail button { border: 0; padding: 0 6px; height: 24px; white-space: pre; font-weight: 400; font-size: 12px; color: var(--text2); }
.trail button:last-child { font-weight: 600; color: var(--text); }
.trail button:focus-visible { outline-offset: -2px; }
.middle { display: flex; flex: 1; min-height: 0; border: 1px solid var(--line2); border-radius: 4px; overflow: hidden; }
.places { width: 168px; flex: none; padding: 6px; overflow: auto; background: var(--ground2); border-right: 1px solid var(--line2);
  display: flex; flex-direction: column; gap: 2px; }
.places button { display: flex; align-items: center; gap: 8px; height: 26px; flex: none; padding: 0 8px; border: 0; background: none;
  font-size: 12px; font-weight: 400; text-align: left; white-space: nowrap; overflow: hidden; }
.places button:hover { background: var(--hover); }
.places button.here { background: var(--tint); color: var(--brandText); font-weight: 600; }
.list { flex: 1; min-width: 0; overflow: auto; padding: 6px; outline: none; }
.list > div { display: flex; align-items: center; gap: 8px; height: 26px; padding: 0 8px; border-radius: 4px; font-size: 12px;
  color: var(--text3); content-visibility: auto; contain-intrinsic-height: 26px; }
.list > div:hover { background: var(--hover); }
.list > div .name { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: pre; color: var(--text); }
.list > div.folder .icon { color: var(--brandText); }
.list .size { width: 64px; text-align: right; font-variant-numeric: tabular-nums; }
.list > [aria-selected] { background: var(--hover); }
.list:focus > [aria-selected] { background: var(--tint); box-shadow: inset 0 0 0 1px var(--focus); }
.list .empty { padding: 4px 8px; color: var(--text3); font-size: 12px; }
.fields { display: flex; gap: 8px; align-items: flex-end; }
.fields label { flex: 1; min-width: 0; }
.fields select { max-width: 300px; }
`;
