/*
 * Draws one clickable row and owns the state of its context menu. A context-menu event turns into
 * an anchor, which opens FileActionsMenu; closing the menu sets the anchor back to null.
 */
import { type MouseEvent, type ReactNode, useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { FileActionsMenu } from "./file-actions-menu.tsx";

export interface FileRowProps {
  path: string;
  isFolder?: boolean;
  current?: boolean;
  /**
   * Left undefined for files, which omits aria-expanded; folders pass true or false.
   */
  expanded?: boolean;
  /**
   * Indents by 12 pixels a level on top of 4, so depth 2 starts at 28.
   */
  depth?: number;
  onClick: () => void;
  children: ReactNode;
}

interface Anchor {
  readonly getBoundingClientRect: () => DOMRect;
}

/** A row of the Files pane with the menu of what can be done to its file. */
export function FileRow(props: FileRowProps) {
  const { path, isFolder = false, current, expanded, depth = 0, onClick, children } = props;
  const [anchor, setAnchor] = useState<Anchor | null>(null);
  const openMenu = (event: MouseEvent<HTMLElement>) => {
    // Keeps the browser's own context menu from appearing as well.
    event.preventDefault();
    const row = event.currentTarget.getBoundingClientRect();
    // Keys open it without a pointer: then it stands under the row.
    const [x, y] =
      event.clientX || event.clientY ? [event.clientX, event.clientY] : [row.left + 8, row.bottom];
    // A rectangle without size makes the menu open at a point. The coordinates are fixed when the
    // event happens, so they don't follow the row if it scrolls.
    setAnchor({ getBoundingClientRect: () => new DOMRect(x, y, 0, 0) });
  };
  return (
    <>
      <button
        type="button"
        aria-current={current || undefined}
        aria-expanded={expanded}
        onClick={onClick}
        onContextMenu={openMenu}
        style={{ paddingLeft: 4 + depth * 12 }}
        className={classNames(
          "flex h-6.5 w-full items-center gap-1.5 rounded-sm pr-2 text-left text-sm hover:bg-fill-ghost-hover",
          current && "bg-fill-ghost-hover",
        )}
      >
        {children}
      </button>
      <FileActionsMenu
        path={path}
        isFolder={isFolder}
        anchor={anchor}
        onClose={() => setAnchor(null)}
      />
    </>
  );
}
