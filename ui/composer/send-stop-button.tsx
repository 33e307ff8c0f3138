/*
 * Fills one place in the composer with Stop, Send or a mere arrow, depending on whether an answer
 * is streaming and whether there is something to send.
 */
import { ArrowUp, Square } from "lucide-react";
import { classNames } from "../kit/class-names.ts";
import { Icon } from "../kit/icon.tsx";
import { IconButton } from "../kit/icon-button.tsx";

export interface SendStopButtonProps {
  variant: "new" | "reply";
  compact: boolean;
  streaming: boolean;
  canSend: boolean;
  /** The text calls a command, which needs no model. */
  canRun: boolean;
  onSend: () => void;
  onStop: (() => void) | undefined;
}

export function SendStopButton(props: SendStopButtonProps) {
  const { variant, compact, streaming, canSend, canRun, onSend, onStop } = props;
  const isEnabled = canSend || canRun;
  // Stop shows only while nothing can be sent. As soon as there is something, Send takes its
  // place, even during a stream.
  if (streaming && !isEnabled && onStop) {
    return (
      <IconButton
        icon={Square}
        label="Stop"
        size="md"
        variant={compact ? "secondary" : "primary"}
        onClick={onStop}
      />
    );
  }
  // A plain picture instead of a disabled button, hidden from screen readers.
  if (!isEnabled && variant === "reply") {
    return (
      <span aria-hidden className="grid size-8 place-items-center text-disabled">
        <Icon icon={ArrowUp} />
      </span>
    );
  }
  // Disabled is possible here only for the "new" variant. Unless compact, the button is then
  // invisible but keeps its space, so nothing around it moves.
  return (
    <IconButton
      icon={ArrowUp}
      label="Send"
      size="md"
      variant={compact ? "secondary" : "brand"}
      disabled={!isEnabled}
      onClick={onSend}
      className={classNames(!isEnabled && !compact && "invisible")}
    />
  );
}
