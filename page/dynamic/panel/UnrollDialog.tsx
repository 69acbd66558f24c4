/*
 * Asks how the steps are split over ordinary networks and how those are linked, then hands the
 * answer to the caller as a number of steps per network and a link type. The radio choice and the
 * typed text are the state; the group size, the remainder and the hint are derived from them at
 * each render. Nothing is written out here: confirming closes the dialog and calls `onUnroll`.
 */
import { Button, Field, Input, Radio, RadioGroup } from '@fluentui/react-components';
import { useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import type { WriteOutOptions } from '../../model/dynamic/writeOutNetworks';

/** More networks than these are a burden. */
const MANY_NETWORKS = 200;

/**
 * 'one' puts the whole run in a single network, 'each' makes a network of every step, and 'groups'
 * takes the typed number of steps per network.
 */
type Shape = 'one' | 'each' | 'groups';

interface UnrollDialogProps {
  name: string;
  /** How many steps the network runs over. */
  steps: number;
  /** The step is calculated exactly, so that nothing speaks for One-way links. */
  exact: boolean;
  /**
   * Called after `onClose`, so the dialog has already been told to close when the writing out
   * begins.
   */
  onUnroll(options: WriteOutOptions): void;
  onClose(): void;
}

/** Asks into how many networks a dynamic network is written out. */
export function UnrollDialog({ name, steps, exact, onUnroll, onClose }: UnrollDialogProps) {
  const [shape, setShape] = useState<Shape>('one');
  // A group of all steps would be the same as 'one', so the largest group is one step short of the
  // run. The floor of 2 keeps the range from 2 to `most` valid for very short runs, where the
  // groups choice is disabled.
  const most = Math.max(2, steps - 1);
  const usual = Math.min(most, 12);
  // The text is kept as typed, so the field can be empty or half finished while someone edits it;
  // the number is worked out separately below.
  const [text, setText] = useState(String(usual));
  const [link, setLink] = useState<WriteOutOptions['link']>('Marginals');
  // Fractions are cut off, and text that gives 0 or no number falls back to the usual size: "7.9"
  // gives 7, an empty field gives `usual`.
  const wanted = Math.floor(Number(text)) || usual;
  // The typed size is clamped for use but not in the field: with 10 steps, 50 counts as 9 and 1 as
  // 2. Each size is at least 1, which keeps the divisions below from dividing by zero.
  const sizes = { one: Math.max(1, steps), each: 1, groups: Math.max(2, Math.min(most, wanted)) };
  const perNetwork = sizes[shape];
  // Steps left for a shorter last network: 10 steps in fours leave 2, and the hint reads "3
  // networks of 4 steps (the last 2)".
  const rest = steps % perNetwork;
  const unroll = () => {
    onClose();
    // With an exact step the link choice isn't shown, so 'Marginals' is passed whatever the state
    // holds.
    onUnroll({ perNetwork, link: exact ? 'Marginals' : link });
  };
  return (
    <ModalFrame
      title={`Unroll ${name}`}
      width={480}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button appearance="primary" onClick={unroll}>
            Unroll
          </Button>
        </>
      }
    >
      <Field label="Write the steps out as">
        <RadioGroup value={shape} onChange={(_, { value }) => setShape(value as Shape)}>
          <Radio value="one" label={`One network: all ${steps} steps in one`} />
          <Radio value="each" label={`One network per time step: ${steps} networks, each a time period`} />
          <Radio value="groups" label="Networks of several steps each" disabled={steps < 3} />
        </RadioGroup>
      </Field>
      {shape === 'groups' && (
        <Field
          label="Steps per network"
          hint={`${Math.ceil(steps / perNetwork)} networks of ${perNetwork} steps${rest ? ` (the last ${rest})` : ''}.`}
        >
          <Input
            type="number"
            min={2}
            max={most}
            style={{ width: 96, minWidth: 0 }}
            value={text}
            onChange={(_, { value }) => setText(value)}
          />
        </Field>
      )}
      {shape === 'each' && steps > MANY_NETWORKS && (
        <Banner intent="warning">
          {steps} networks: many to lay out and to calculate together. A few steps per network may be easier
          to work with.
        </Banner>
      )}
      {shape !== 'one' &&
        (exact ? (
          <div>
            Linked Combined: the networks are calculated as one, smoothed over the whole run - exact, and as
            quick as one-way links for a step like this one, so one-way links (which would only lose the
            smoothing) are not offered.
          </div>
        ) : (
          <Field
            label="Links between the networks"
            hint="Combined is answered by the dynamic network's own calculation, in seconds. One-way networks are calculated as ordinary networks, one after another."
          >
            <RadioGroup value={link} onChange={(_, { value }) => setLink(value as WriteOutOptions['link'])}>
              <Radio
                value="Marginals"
                label="Combined: calculated as one, smoothed over the whole run - the same answers as the dynamic network, step by step."
              />
              <Radio
                value="MarginalForward"
                label="One-way: each network given the steps before it, none after. Smoothed within a network, filtered across them; each network costs the same however long the run, and one added later leaves the others as they are. Learned parameters are carried along: each network's copy has learned from the data up to it."
              />
            </RadioGroup>
          </Field>
        ))}
    </ModalFrame>
  );
}
