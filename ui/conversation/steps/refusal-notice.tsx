/*
 * Says that the reply was stopped and offers a button for each callback that the caller passes.
 * The sentence about editing or trying again follows when at least one of them is there; with
 * neither, the notice is the bare statement.
 */
import { ShieldAlert } from "lucide-react";
import { Button } from "../../kit/button.tsx";
import { Notice } from "../../kit/notice.tsx";

interface Props {
  readonly onEdit?: (() => void) | undefined;
  readonly onRetry?: (() => void) | undefined;
}

/** The provider ended the reply by its own rules. */
export function RefusalNotice({ onEdit, onRetry }: Props) {
  return (
    <Notice
      role="status"
      icon={ShieldAlert}
      action={
        <span className="flex gap-2">
          {onEdit && (
            <Button size="sm" onClick={onEdit}>
              Edit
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
      The model provider stopped this response.
      {(onEdit || onRetry) && " Edit your message or try again."}
    </Notice>
  );
}
