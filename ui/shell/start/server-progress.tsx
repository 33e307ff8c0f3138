/*
 * Tells how the connection to a server stands, in one of three texts: still connecting, server
 * updating, or not reachable with the reason. "Change server" is offered below each of them and
 * only sets a flag in the gate. The retrying that the texts speak of happens elsewhere.
 */
import type { LinkProblem } from "@velmora/protocol/connection";
import { desktopBridge } from "../../client/platform.ts";
import { readServerUpdating, serverUpdatingText } from "../../client/server-updating.ts";
import { Button } from "../../kit/button.tsx";
import { changeConnection } from "./gate.ts";
import { LinkButton } from "./link-button.tsx";

export interface ServerProgressProps {
  server: string;
  /**
   * Null means that no failure is known, which shows as "Connecting to".
   */
  problem: LinkProblem | null;
}

/** What keeps the desktop app from its server, and what the person can do about it. */
export function ServerProgress({ server, problem }: ServerProgressProps) {
  // Looks for an update only when there is a problem, so a known update never replaces the
  // connecting text. As the call is conditional, it has to stay a plain read and can't become a
  // hook.
  const update = problem && readServerUpdating();
  return (
    <div className="app-no-drag flex max-w-112 flex-col items-center gap-4 text-secondary">
      {!problem && <p>Connecting to {server}…</p>}
      {problem && update && (
        <div role="status">
          <p className="text-primary">{serverUpdatingText(update.version)}</p>
          <p>Velmora keeps trying, and continues by itself once the server is back.</p>
        </div>
      )}
      {problem && !update && (
        <div role="status" className="flex flex-col items-center gap-2">
          <p className="text-md font-name text-primary">Can’t reach {server} yet</p>
          <p>{problem.message}</p>
          <p>Velmora keeps trying, and continues by itself once it can.</p>
          {problem.localNetwork && (
            <Button onClick={() => void desktopBridge?.connection.openNetworkSettings()}>
              Open Local Network settings
            </Button>
          )}
        </div>
      )}
      <LinkButton onClick={changeConnection}>Change server</LinkButton>
    </div>
  );
}
