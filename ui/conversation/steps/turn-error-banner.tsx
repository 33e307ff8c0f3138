/*
 * Draws a failed turn's message as an alert with buttons beside it. Each button has its own
 * condition, so a single error may bring several of them or none.
 */
import type { MessageError } from "@velmora/protocol/messages";
import { useOpenSettings } from "../../client/settings-address.ts";
import { Button } from "../../kit/button.tsx";
import { Notice } from "../../kit/notice.tsx";

interface Props {
  readonly error: MessageError;
  readonly onRetry?: (() => void) | undefined;
}

/** Why a turn failed, with the ways that may help. */
export function TurnErrorBanner({ error, onRetry }: Props) {
  const openSettings = useOpenSettings();
  // A `fix` of "settings/usage" opens as "usage", the same short form that the usage button
  // passes. One without that prefix goes through unchanged.
  const { code, message, fix } = error;
  return (
    <Notice
      role="alert"
      tone="danger"
      action={
        <span className="flex flex-wrap gap-2">
          {fix && (
            <Button size="sm" onClick={() => openSettings(fix.replace(/^settings\//, ""))}>
              Fix in Settings
            </Button>
          )}
          {code === "limit_reached" && (
            <Button size="sm" onClick={() => openSettings("usage")}>
              See your usage
            </Button>
          )}
          {onRetry && (
            <Button size="sm" onClick={onRetry}>
              Retry
            </Button>
          )}
        </span>
      }
    >
      {message}
    </Notice>
  );
}
