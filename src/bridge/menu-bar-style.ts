/** In the page's own colours, as far as it has loaded them. */
export function menuBarStyle(): CSSStyleSheet {
  // `all: initial` on the host cuts off what it would inherit from the page, such as fonts. It
  // doesn't touch custom properties, so the page's colours still come through, with system colours
  // behind them.
  const sheet = new CSSStyleSheet();
  // The z-index is the largest 32-bit signed integer, to lie above the page's own layers. Each
  // list is placed against the div of its title, which is why that div is positioned. An empty kbd
  // is taken out of the layout so that it leaves no gap.
  sheet.replaceSync(`
    :host { all: initial; position: fixed; inset: 0 0 auto 0; z-index: 2147483647; }
    .bar {
      display: flex; gap: 2px; padding: 4px 6px;
      color: var(--vm-text-primary, CanvasText);
      background: var(--vm-surface-popover, Canvas);
      border-bottom: 1px solid var(--vm-border, ButtonBorder);
      font: 13px/1.4 "Inter Variable", system-ui, sans-serif;
    }
    .bar > div { position: relative; }
    button {
      all: unset; box-sizing: border-box; display: flex; gap: 28px; width: 100%;
      padding: 4px 10px; border-radius: 6px; white-space: nowrap; cursor: default;
    }
    button span { flex: 1; }
    button:hover, button:focus-visible, button[aria-expanded="true"] {
      background: var(--vm-fill-ghost-hover, Highlight);
    }
    kbd { font: inherit; color: var(--vm-text-muted, GrayText); }
    kbd:empty { display: none; }
    .list {
      position: absolute; top: calc(100% + 4px); left: 0; min-width: 220px; padding: 4px;
      background: var(--vm-surface-popover, Canvas);
      border: 1px solid var(--vm-border, ButtonBorder); border-radius: 10px;
      box-shadow: 0 8px 28px rgb(0 0 0 / 0.18);
    }
    .list[hidden] { display: none; }
    hr { margin: 4px 6px; border: 0; border-top: 1px solid var(--vm-border-subtle, ButtonBorder); }
  `);
  return sheet;
}
