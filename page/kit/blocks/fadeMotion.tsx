/*
 * Fades a surface in and out by opacity alone, leaving faster than it came.
 */
import {
  createPresenceComponent,
  motionTokens,
  type PresenceMotionSlotProps,
} from '@fluentui/react-components';

const Fade = createPresenceComponent({
  enter: {
    keyframes: [{ opacity: 0 }, { opacity: 1 }],
    duration: motionTokens.durationFast,
    easing: motionTokens.curveDecelerateMid,
  },
  exit: {
    keyframes: [{ opacity: 1 }, { opacity: 0 }],
    duration: motionTokens.durationFaster,
    easing: motionTokens.curveAccelerateMid,
  },
});

/** The `surfaceMotion` of dialogs, menus and popovers: they fade in place. */
export const fadeMotion: PresenceMotionSlotProps = {
  // The default motion, the first argument, is ignored; its remaining props go to Fade, which
  // needs them to know when to enter or exit.
  children: (_, { children, ...props }) => <Fade {...props}>{children}</Fade>,
};
