/** In the page's own colours, as far as it has loaded them. */
export function chooserStyle(): CSSStyleSheet {
  // The sheet is adopted by the dialog's shadow root, where the page's own selectors don't reach.
  // Custom properties are inherited through that border, so the page's colours still arrive, and a
  // missing one falls back to the system colour named after it: without --vm-border the border is
  // ButtonBorder.
  const sheet = new CSSStyleSheet();
  // Sizes give way in small windows: at 500px wide, 94vw is 470px and wins over 560px. replaceSync
  // parses at once, so the rules hold before the dialog is shown.
  sheet.replaceSync(`
    dialog {
      box-sizing: border-box; width: min(560px, 94vw); padding: 20px; border-radius: 18px;
      color: var(--vm-text-primary, CanvasText); background: var(--vm-surface-raised, Canvas);
      border: 1px solid var(--vm-border, ButtonBorder);
      font: 13px/1.5 "Inter Variable", system-ui, sans-serif;
    }
    dialog::backdrop { background: rgb(0 0 0 / 0.3); }
    h2 { margin: 0 0 4px; font-size: 15px; font-weight: 600; }
    output { color: var(--vm-text-muted, GrayText); overflow-wrap: anywhere; }
    ul {
      height: min(340px, 50vh); margin: 12px 0; padding: 4px; overflow: auto; list-style: none;
      border: 1px solid var(--vm-border, ButtonBorder); border-radius: 12px;
    }
    button, input { font: inherit; color: inherit; border-radius: 8px; padding: 6px 12px; }
    button { background: none; border: 1px solid var(--vm-border-strong, ButtonBorder); }
    button:hover { background: var(--vm-fill-ghost-hover, Highlight); }
    li button { width: 100%; border: 0; text-align: start; }
    .accept { color: var(--vm-surface, Canvas); background: var(--vm-fill-primary, CanvasText); }
    .accept:hover { background: var(--vm-fill-primary, CanvasText); opacity: 0.85; }
    footer { display: flex; justify-content: flex-end; gap: 8px; }
    input {
      flex: 1; min-width: 0; background: var(--vm-surface, Field);
      border: 1px solid var(--vm-border-strong, ButtonBorder);
    }
    [hidden] { display: none; }
  `);
  return sheet;
}
