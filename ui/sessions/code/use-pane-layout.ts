/*
 * Keeps two layouts apart: the stored one, which is what the person chose, and the fitted one,
 * which is what this window has room for. Actions change the stored layout through a reducer, and
 * the fitted one is derived again on each render. Widening the window therefore brings back
 * columns that didn't fit.
 */
import { useEffect, useReducer, useRef } from "react";
import { useIsNarrow } from "../../client/narrow-window.ts";
import { useElementSize } from "../../client/use-element-size.ts";
import { columnsThatFit } from "../../code-panes/dock/pane-geometry.ts";
import { availablePaneKinds, type PaneId } from "../../code-panes/dock/pane-kinds.ts";
import {
  adoptResizeAction,
  fitLayoutToColumns,
  type PaneAction,
  paneLayout,
} from "../../code-panes/dock/pane-layout.ts";
import { loadPaneLayout, savePaneLayout } from "../../code-panes/dock/stored-pane-layout.ts";

/** The panes of one session: which are open, how they are shown in this window, and how to change it. */
export function usePaneLayout(sessionId: string, focusComposer: () => void) {
  const [stored, dispatchStored] = useReducer(paneLayout, sessionId, (id) =>
    loadPaneLayout(id, availablePaneKinds),
  );
  // Saves the stored layout, never the fitted one, so a small window doesn't overwrite the
  // person's choice.
  useEffect(() => savePaneLayout(sessionId, stored), [sessionId, stored]);

  const { ref: bodyRef, width } = useElementSize();
  // Until the width is measured, one column is assumed; 0 would flash up the sheet.
  const columns = width ? columnsThatFit(width) : 1;
  const sheet = useIsNarrow() || columns === 0;
  const layout = fitLayoutToColumns(stored, sheet ? 1 : columns);
  const buttons = useRef(new Map<PaneId | "more", HTMLButtonElement>());

  // A resize refers to the fitted columns on screen, so it is translated to the stored layout
  // first.
  const dispatch = (action: PaneAction) =>
    dispatchStored(adoptResizeAction(stored, layout, action));
  // At least 1, because a sheet with room for 0 columns still shows a pane.
  const open = (pane: PaneId) =>
    dispatchStored({ type: "open", pane, maxColumns: Math.max(1, columns) });
  const close = (pane: PaneId) => {
    dispatchStored({ type: "close", pane });
    // Waits a frame so that the pane is gone and its focus has fallen back to the body.
    requestAnimationFrame(() => {
      // Only a focus that went away with the pane needs a new place.
      if (document.activeElement && document.activeElement !== document.body) return;
      const button = buttons.current.get(pane) ?? buttons.current.get("more");
      // A folded button may exist without being visible, and then the composer gets the focus.
      if (button?.checkVisibility()) button.focus();
      else focusComposer();
    });
  };
  const openPanes = new Set(stored.columns.flat());
  // Open isn't the same as visible: with `diff` maximized, an open `plan` is hidden, so toggling
  // `plan` opens it rather than closing it.
  const isVisible = (pane: PaneId) =>
    openPanes.has(pane) &&
    (sheet ? layout.active === pane : layout.maximized === null || layout.maximized === pane);

  return {
    layout,
    sheet,
    bodyRef,
    bodyWidth: width,
    openPanes,
    isVisible,
    dispatch,
    open,
    close,
    toggle: (pane: PaneId) => (isVisible(pane) ? close(pane) : open(pane)),
    buttonRef: (pane: PaneId | "more", button: HTMLButtonElement | null) => {
      // React passes null when a button unmounts; removing the entry keeps `close` from focusing a
      // detached element.
      if (button) buttons.current.set(pane, button);
      else buttons.current.delete(pane);
    },
  };
}

export type Panes = ReturnType<typeof usePaneLayout>;
