/*
 * Shows the state of a connector as a dot or a spinner with a short text. A sign-in that is still
 * open goes before the state: it sets the text and makes the dot neutral. Without one, the state's
 * own colour and label show.
 */
import type { McpServerStatus } from "@velmora/protocol/mcp";
import { classNames } from "../../../kit/class-names.ts";
import { Spinner } from "../../../kit/spinner.tsx";
import { CONNECTOR_STATUS_LABELS, type ConnectorState } from "./connector-labels.ts";

const neutral = "bg-(--vm-border-stronger)";

/**
 * Connecting needs no colour, since the spinner takes the place of the dot.
 */
const dots: Partial<Record<ConnectorState, string>> = {
  ready: "bg-success",
  error: "bg-danger",
  disabled: neutral,
};

interface ConnectorStatusLabelProps {
  state: ConnectorState;
  signIn?: McpServerStatus["signIn"];
}

/** How a connector stands, in a word or two. */
export function ConnectorStatusLabel({ state, signIn: wanted }: ConnectorStatusLabelProps) {
  // One that works may still lack a sign-in that allows everything.
  const signIn = state === "ready" && wanted === "needed" ? undefined : wanted;
  // A sign-in under way spins in any state, even when ready, because only "needed" is dropped
  // above.
  const isBusy = state === "connecting" || signIn === "waiting";
  return (
    <span className="inline-flex items-center gap-2 whitespace-nowrap">
      {isBusy ? (
        <Spinner className="text-muted [&_svg]:size-3.5" />
      ) : (
        <span
          aria-hidden
          className={classNames("size-2 shrink-0 rounded-full", signIn ? neutral : dots[state])}
        />
      )}
      {signIn === "waiting" && "Waiting for sign-in"}
      {signIn === "needed" && "Not signed in"}
      {!signIn && CONNECTOR_STATUS_LABELS[state]}
    </span>
  );
}
