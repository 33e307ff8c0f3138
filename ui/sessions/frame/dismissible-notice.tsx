/*
 * Wraps the shared Notice with a warning icon, a live status role and a dismiss button placed
 * after the caller's own action. It keeps no state.
 */
import { TriangleAlert, X } from "lucide-react";
import type { ReactNode } from "react";
import { IconButton } from "../../kit/icon-button.tsx";
import { Notice } from "../../kit/notice.tsx";

export interface DismissibleNoticeProps {
  tone: "warning" | "danger";
  action?: ReactNode;
  /**
   * The caller must stop rendering the notice itself; a click here hides nothing.
   */
  onDismiss: () => void;
  children: ReactNode;
}

/** A thin warning above the message box. */
export function DismissibleNotice({ tone, action, onDismiss, children }: DismissibleNoticeProps) {
  return (
    <Notice
      role="status"
      tone={tone}
      icon={TriangleAlert}
      className="mb-2 py-1.5 text-sm"
      action={
        <span className="flex items-center gap-2">
          {action}
          <IconButton size="xs" icon={X} label="Dismiss" onClick={onDismiss} />
        </span>
      }
    >
      {children}
    </Notice>
  );
}
