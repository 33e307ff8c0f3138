/*
 * Keeps the latest menus from the shell and acts on them in two ways: by key bindings, caught on
 * the window before the page sees them, and by a bar drawn on demand. Both end in the same pick,
 * which removes the bar and tells the shell the action. The bar is built anew at each opening, so
 * changed menus show up the next time it opens, while key bindings follow at once.
 */
import { matchesBinding } from "@velmora/protocol/key-press";
import { menuBarStyle } from "./menu-bar-style.ts";
import type { Menu, MenuItem } from "./menu-items.ts";
import type { ShellLine } from "./shell-line.ts";

/**
 * The application menu, for windows that the system gives none. Its keys always work; the bar itself
 * comes when the person presses Alt or F10, and goes once they have picked something.
 */
export function menuBar(shell: ShellLine, isMac: boolean): void {
  let menus: readonly Menu[] = [];
  let bar: HTMLElement | null = null;
  const take = (changed: readonly Menu[]) => {
    menus = changed;
  };
  // If this fails, the menus stay empty until the shell sends some.
  void shell.ask<readonly Menu[]>("menu:items").then(take, () => {});
  shell.listen("menu:items", take);

  const pick = ({ action }: MenuItem) => {
    hide();
    shell.tell("menu:pick", action);
  };
  const hide = () => {
    bar?.remove();
    bar = null;
  };
  const toggle = () => {
    if (bar) return hide();
    bar = drawMenus(menus, pick, hide);
  };

  // Worked out at each key press, so it follows the latest menus. Nulls are the lines between
  // groups.
  const items = () => menus.flatMap(({ items }) => items).filter((item) => item !== null);
  /** Alt counts alone, not as part of another key. */
  let isAltAlone = false;
  // Capturing on the window runs these listeners ahead of those on the page's elements.
  const listening = { capture: true };
  window.addEventListener(
    "keydown",
    (event) => {
      // Every key press sets this anew. Alt followed by F makes it false, so letting go of Alt
      // afterwards doesn't open the bar. Holding Alt until it repeats makes it false as well.
      isAltAlone = event.key === "Alt" && !event.repeat && !event.ctrlKey && !event.shiftKey;
      if (event.key === "F10" && !event.shiftKey && !isMac) {
        event.preventDefault();
        toggle();
        return;
      }
      const picked = items().find(
        ({ binding, isNative }) => !isNative && matchesBinding(binding, event, isMac),
      );
      // A held key picks once, not at each repeat.
      if (!picked || event.repeat) return;
      event.preventDefault();
      // Keeps the page from acting on the same key.
      event.stopImmediatePropagation();
      pick(picked);
    },
    listening,
  );
  window.addEventListener(
    "keyup",
    (event) => {
      if (event.key !== "Alt" || !isAltAlone || isMac) return;
      event.preventDefault();
      toggle();
    },
    listening,
  );
  window.addEventListener(
    "pointerdown",
    () => {
      // Alt held during a click belongs to the click.
      isAltAlone = false;
    },
    listening,
  );
  window.addEventListener("blur", hide);
}

/** Draws the bar over the page, apart from the page's own styles, and gives it the focus. */
function drawMenus(
  menus: readonly Menu[],
  pick: (item: MenuItem) => void,
  leave: () => void,
): HTMLElement {
  const host = document.createElement("div");
  const root = host.attachShadow({ mode: "closed" });
  // Remembered before the bar takes the focus, so that closing can give it back.
  const before = document.activeElement;
  const close = () => {
    leave();
    if (before instanceof HTMLElement) before.focus();
  };
  const bar = document.createElement("div");
  bar.className = "bar";
  bar.setAttribute("role", "menubar");
  bar.setAttribute("aria-label", "Application menu");
  const entries = menus.map((menu) =>
    drawMenu(menu, (item) => {
      // Closes first, so the focus is back in the page before the shell hears of the action.
      close();
      pick(item);
    }),
  );
  bar.append(...entries.map(({ element }) => element));
  root.adoptedStyleSheets = [menuBarStyle()];
  root.append(bar);

  // At most one menu is open. A place that no menu has, such as -1, closes them all.
  const open = (place: number) => {
    for (const [at, entry] of entries.entries()) entry.setOpen(at === place);
  };
  const openPlace = () => entries.findIndex((entry) => entry.isOpen());
  for (const [place, { title }] of entries.entries()) {
    title.addEventListener("click", () => open(openPlace() === place ? -1 : place));
    // Hovering switches between menus, but doesn't open the first one.
    title.addEventListener("pointerenter", () => openPlace() >= 0 && open(place));
  }
  const step = (by: number) => {
    // Asks the shadow root, since the document would only name the host as focused.
    const focused = entries.findIndex(({ element }) => element.contains(root.activeElement));
    // Wraps at both ends: with four menus, left from the first gives (0 - 1 + 4) % 4 = 3, the
    // last.
    const place = (focused + by + entries.length) % entries.length;
    if (openPlace() >= 0) open(place);
    entries[place]?.title.focus();
  };
  bar.addEventListener("keydown", (event) => {
    const at = entries.find(({ element }) => element.contains(root.activeElement));
    const keys: Readonly<Record<string, () => void>> = {
      Escape: close,
      ArrowRight: () => step(1),
      ArrowLeft: () => step(-1),
      ArrowDown: () => {
        // Opens before moving, because a button in a hidden list can't take the focus.
        if (at && !at.isOpen()) open(entries.indexOf(at));
        at?.move(1, root.activeElement);
      },
      ArrowUp: () => at?.move(-1, root.activeElement),
    };
    const act = keys[event.key];
    // Keys pressed in the bar don't bubble on to the page, whether the bar uses them or not.
    event.stopPropagation();
    if (!act) return;
    event.preventDefault();
    act();
  });
  host.addEventListener("focusout", ({ relatedTarget }) => {
    // Focus that went to something else in the page stays there, so this uses leave and not close.
    if (relatedTarget && relatedTarget !== host) leave();
  });
  document.documentElement.append(host);
  entries[0]?.title.focus();
  return host;
}

function drawMenu({ label, items }: Menu, pick: (item: MenuItem) => void) {
  const element = document.createElement("div");
  const title = button(label);
  title.setAttribute("aria-haspopup", "menu");
  const list = document.createElement("div");
  list.className = "list";
  list.setAttribute("role", "menu");
  list.setAttribute("aria-label", label);
  list.hidden = true;
  // Holds no separators, so the arrow keys step over them.
  const buttons: HTMLButtonElement[] = [];
  for (const item of items) {
    if (!item) {
      list.append(document.createElement("hr"));
      continue;
    }
    const entry = button(item.label);
    const keys = document.createElement("kbd");
    keys.textContent = item.keys;
    entry.append(keys);
    entry.addEventListener("click", () => pick(item));
    buttons.push(entry);
    list.append(entry);
  }
  element.append(title, list);
  return {
    element,
    title,
    isOpen: () => !list.hidden,
    setOpen: (isOpen: boolean) => {
      list.hidden = !isOpen;
      title.setAttribute("aria-expanded", String(isOpen));
    },
    move: (by: number, focused: Element | null) => {
      const place = buttons.indexOf(focused as HTMLButtonElement);
      // From the title, which isn't among the buttons, down gives -1 + 1 = 0 and up gives the
      // last. With three buttons, down from the last gives (3 + 3) % 3 = 0. Without buttons
      // nothing is focused.
      const next = place < 0 && by < 0 ? buttons.length - 1 : place + by;
      buttons[(next + buttons.length) % buttons.length]?.focus();
    },
  };
}

function button(label: string): HTMLButtonElement {
  const element = document.createElement("button");
  element.type = "button";
  element.setAttribute("role", "menuitem");
  const text = document.createElement("span");
  text.textContent = label;
  element.append(text);
  return element;
}
