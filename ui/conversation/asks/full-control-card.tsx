/*
 * Asks for control of the mouse and keyboard, with the shared computer card around one paragraph
 * of its own. Allowing goes through useComputerAsk, which supplies the backend for the call to the
 * desktop bridge.
 */
import { desktopBridge } from "../../client/platform.ts";
import { Kbd } from "../../kit/kbd.tsx";
import type { AskProps } from "./ask-props.ts";
import { askedApps } from "./computer-access-card.tsx";
import { ComputerAskCard } from "./computer-ask-card.tsx";
import { useComputerAsk } from "./use-computer-ask.ts";

/** Asks whether the agent may take over the mouse and keyboard. */
export function FullControlCard({ sessionId, ...props }: AskProps & { sessionId: string }) {
  const ask = useComputerAsk(props);
  // Just the names matter here, not the levels. If the request lists no apps, the sentence about
  // where it works is dropped.
  const names = askedApps(props.request.input).map(({ name }) => name);
  // Carries no list of apps, unlike the question about app access: the permission is for the
  // session, or for good when `always` is true.
  const allow = (always: boolean) =>
    void ask.allow(
      async (backend) => desktopBridge?.computer.allowControl({ backend, sessionId, always }),
      { always },
    );
  return (
    <ComputerAskCard
      {...props}
      ask={ask}
      title="Let Velmora take over your mouse and keyboard?"
      refuseLabel="Keep control"
      allowLabel="Allow"
      onAllow={allow}
      note={ask.elsewhereNote}
    >
      <p>
        {names.length
          ? `It works in ${names.join(", ")}; other apps are hidden meanwhile. `
          : "Other apps are hidden meanwhile. "}
        Hold <Kbd>Esc</Kbd> for a second to take your computer back.
      </p>
    </ComputerAskCard>
  );
}
