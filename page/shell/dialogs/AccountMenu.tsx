/*
 * Shows the account as a round button with a menu for signing in or out. The account itself lives
 * in the model store; the only local state is whether the sign-in dialog is open. On mounting, the
 * component asks the store to restore an earlier account and then listens for account changes,
 * which it passes on to the store. From there they come back as a new account and change the
 * button, the tip and the menu together.
 */
import {
  Menu,
  MenuDivider,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import { PersonRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { accountInitials, onAccountChanged } from '../../model/storage/account';
import { useModelStore } from '../../model/store/modelStore';
import { SignInDialog } from './SignInDialog';

const useStyles = makeStyles({
  button: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '28px',
    height: '28px',
    padding: 0,
    border: 'none',
    borderRadius: '50%',
    fontFamily: 'inherit',
    fontSize: '11px',
    fontWeight: 600,
    cursor: 'pointer',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  signedIn: { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  person: { fontSize: '16px' },
  who: { padding: '6px', fontSize: '12px', lineHeight: '16px' },
  email: { color: 'var(--colorNeutralForeground3)' },
});

/**
 * Held by the module and not by the component, so it outlasts unmounting. When the menu is mounted
 * again, the account isn't restored a second time over what has happened since.
 */
let restored = false;

/** Who is signed in, and the way in and out. */
export function AccountMenu() {
  const styles = useStyles();
  const account = useModelStore((state) => state.account);
  // The dialog is rendered beside the menu, not within it: the menu's content goes away when an
  // item is clicked and would take the dialog with it.
  const [signingIn, setSigningIn] = useState(false);
  // The actions are read from the store inside the effect, so it depends on nothing and runs once
  // per mount.
  useEffect(() => {
    const { restoreAccount, accountChangedElsewhere } = useModelStore.getState();
    if (!restored) restoreAccount();
    restored = true;
    // Unlike the restoring, listening is tied to each mount. What is returned here serves React as
    // the clean-up, so the listener ends with the component.
    return onAccountChanged(accountChangedElsewhere);
  }, []);
  // Name, email and initials are read only behind this test. Any other status is shown as not
  // signed in.
  const signedIn = account.status === 'signedIn';
  const tip = signedIn ? `${account.name} — ${account.email}` : 'Account — not signed in';
  return (
    <>
      <Menu surfaceMotion={fadeMotion}>
        <MenuTrigger disableButtonEnhancement>
          <AppTooltip content={tip} relationship="description">
            <button
              type="button"
              aria-label="Account"
              className={mergeClasses(styles.button, signedIn && styles.signedIn)}
            >
              {signedIn ? accountInitials(account) : <PersonRegular className={styles.person} />}
            </button>
          </AppTooltip>
        </MenuTrigger>
        <MenuPopover>
          {signedIn ? (
            <>
              <div className={styles.who}>
                {account.name}
                <div className={styles.email}>{account.email}</div>
              </div>
              <MenuList>
                <MenuDivider />
                <MenuItem disabled>Cloud model library</MenuItem>
                <MenuItem disabled>Sync preferences</MenuItem>
                <MenuDivider />
                <MenuItem onClick={() => useModelStore.getState().signOut()}>Sign out</MenuItem>
              </MenuList>
            </>
          ) : (
            <>
              <div className={styles.who}>Not signed in</div>
              <MenuList>
                <MenuDivider />
                <MenuItem onClick={() => setSigningIn(true)}>Sign in</MenuItem>
                <AppTooltip content="Sign in to access the cloud library" relationship="description">
                  <MenuItem disabled>Cloud model library</MenuItem>
                </AppTooltip>
              </MenuList>
            </>
          )}
        </MenuPopover>
      </Menu>
      {signingIn && <SignInDialog onClose={() => setSigningIn(false)} />}
    </>
  );
}
