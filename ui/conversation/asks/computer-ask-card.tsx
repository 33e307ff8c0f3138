/*
 * Gives the questions about the computer one common shape: reason, macOS permissions, the caller's
 * own content, a note and the row of answers. The caller supplies the wording and a single
 * `onAllow`, and the result of useComputerAsk decides whether allowing is offered at all and
 * whether the card is busy. Refusing is handled here, with or without a message, so callers deal
 * with allowing alone.
 */
import type { ReactNode } from "react";
import { AskButton, AskButtonBar, enterKeyCap, modKeyCap, shiftKeyCap } from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { MacPermissionsNotice } from "./mac-permissions-notice.tsx";
import type { useComputerAsk } from "./use-computer-ask.ts";
import { SayWhyButton, useWhyNot, WhyNotField, withWhyNotKeys } from "./why-not.tsx";

interface Props extends AskProps {
  /**
   * The caller runs the hook and passes its result in, because its own `onAllow` needs the same
   * object.
   */
  ask: ReturnType<typeof useComputerAsk>;
  title: string;
  refuseLabel: string;
  /** For this time; the other button is for always. */
  allowLabel: string;
  /**
   * True for “Always allow”, false for the button that bears `allowLabel`.
   */
  onAllow: (always: boolean) => void;
  /**
   * Null leaves the line out.
   */
  note: string | null;
  children: ReactNode;
}

/** What the questions about this computer have in common. */
export function ComputerAskCard(props: Props) {
  const { ask, title, refuseLabel, allowLabel, onAllow, note, respond, children } = props;
  const { isBusy, canAllow } = ask;
  // The why-not field follows `isBusy`, as the buttons do, and not the bare `sending` prop.
  const why = useWhyNot((message) => respond({ behavior: "deny", message }), isBusy);
  // Escape and the digit 1 get here without going through the disabled button, so the busy state
  // is checked again.
  const refuse = () => {
    if (!isBusy) respond({ behavior: "deny" });
  };
  const allowOnce = () => onAllow(false);
  const allowAlways = () => onAllow(true);
  return (
    <AskCard
      title={title}
      keys={withWhyNotKeys(why, {
        escape: refuse,
        ...(canAllow && { mod: allowOnce, modShift: allowAlways }),
        // The digits follow the buttons from left to right: 1 refuses, 2 allows for good, 3 allows
        // this time.
        digit: (digit) => {
          if (digit === 1) refuse();
          // Without `canAllow` the two allowing buttons aren't drawn, so their digits must do
          // nothing either. The shortcuts with Enter are left out above for the same reason.
          if (digit === 2 && canAllow) allowAlways();
          if (digit === 3 && canAllow) allowOnce();
        },
      })}
    >
      {ask.reason && <p>{ask.reason}</p>}
      {ask.target !== null && <MacPermissionsNotice />}
      {children}
      {note && <p className="text-muted text-sm">{note}</p>}
      <WhyNotField why={why} sending={isBusy} />
      <AskButtonBar
        start={
          <>
            <AskButton label={refuseLabel} caps={["1", "Esc"]} disabled={isBusy} onClick={refuse} />
            <SayWhyButton why={why} disabled={isBusy} />
          </>
        }
        end={
          canAllow && (
            <>
              <AskButton
                label="Always allow"
                caps={["2", shiftKeyCap, modKeyCap, enterKeyCap]}
                disabled={isBusy}
                onClick={allowAlways}
              />
              <AskButton
                primary
                label={allowLabel}
                caps={["3", modKeyCap, enterKeyCap]}
                disabled={isBusy}
                onClick={allowOnce}
              />
            </>
          )
        }
      />
    </AskCard>
  );
}
