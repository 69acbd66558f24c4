/*
 * Shows the notice about what data is sent until the user confirms it, and remembers that in the
 * app settings.
 */
import { Button } from '@fluentui/react-components';
import { useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { readAppSettings, writeAppSettings } from '../../model/storage/appSettings';
import { assistantDataNotice } from './assistantNotices';

/** What leaves the computer, until the user has read it. */
export function FirstUseNotice() {
  // The setting is read once, on mount. Closing therefore has to set both: the setting for later
  // mounts, the state to hide the banner now.
  const [seen, setSeen] = useState(() => readAppSettings().assistantNoticeSeen);
  if (seen) return null;
  const close = () => {
    writeAppSettings({ assistantNoticeSeen: true });
    setSeen(true);
  };
  return (
    <Banner
      intent="info"
      style={{ flexShrink: 0, margin: '10px 12px 0' }}
      actions={
        <Button size="small" onClick={close}>
          Got it
        </Button>
      }
    >
      {assistantDataNotice}
    </Banner>
  );
}
