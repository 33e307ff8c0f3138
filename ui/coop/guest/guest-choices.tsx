/*
 * Puts together the controls a guest sees, each gated by its own condition: tracks need a session
 * in code mode, and lending connectors needs a `state` that came via the relay. It keeps no state
 * of its own.
 */
import type { CoopState } from "@velmora/protocol/coop";
import type { CoopPanelProps } from "../host/coop-host-panel.tsx";
import { NavigatorToggle } from "../navigator-toggle.tsx";
import { TracksSection } from "../tracks/tracks-section.tsx";
import { AnswerWithSection } from "./answer-with-section.tsx";
import { LendConnectorsToggle } from "./lend-connectors-toggle.tsx";

/** What a guest who may chat decides for themselves. */
export function GuestChoices({
  session: { id, mode },
  coop,
  state,
}: CoopPanelProps & { state: CoopState }) {
  // Undefined when the list has no entry for `coop.me`; the answer-with section is then left out.
  const me = coop.people.find((person) => person.id === coop.me);
  return (
    <>
      {me && <AnswerWithSection sessionId={id} state={state} hostName={coop.hostName} me={me} />}
      <NavigatorToggle sessionId={id} coop={coop} />
      {mode === "code" && <TracksSection sessionId={id} coop={coop} />}
      {state.via === "relay" && (
        <LendConnectorsToggle sessionId={id} lending={state.lending ?? false} />
      )}
    </>
  );
}
