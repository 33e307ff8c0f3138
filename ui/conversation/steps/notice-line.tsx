/*
 * Draws an icon and the given children on one muted line; FolderMovedNotice uses it and puts both
 * root paths in the title.
 */
import type { ReactNode } from "react";
import { Icon, type IconSource } from "../../kit/icon.tsx";

interface Props {
  readonly icon: IconSource;
  readonly title?: string;
  readonly children: ReactNode;
}

/** One muted line that tells what happened to the conversation. */
export function NoticeLine({ icon, title, children }: Props) {
  return (
    <div
      data-first="line"
      data-last="line"
      title={title}
      className="flex min-h-6 items-center gap-2 text-base text-muted"
    >
      <Icon icon={icon} />
      {children}
    </div>
  );
}
