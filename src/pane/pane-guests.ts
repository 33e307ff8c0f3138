/*
 * Keeps the pages of the windows under ids that count up, and passes events and commands between a
 * window and its pages. Commands and requests for text go through one lookup that compares the
 * owner too, so an id of another window's page counts as unknown. A page joins the map once it has
 * been opened, and leaves it on a close command or when its window navigates, loses its page or
 * closes.
 */
import type { AppWindow } from "../runtime/app-window.ts";
import { fetchFavicon } from "./favicon.ts";
import type { GuestCommand } from "./guest-command.ts";
import type { GuestPage } from "./guest-page.ts";
import { toBrowser } from "./page-addresses.ts";
import type { OpenedGuest, PaneBrowser } from "./pane-browser.ts";

interface Guest extends OpenedGuest {
  readonly window: AppWindow;
}

/** The pages that the windows show in their Browser panes. Each ends with the window's own page. */
export class PaneGuests {
  readonly #browser: Pick<PaneBrowser, "open">;
  readonly #guests = new Map<number, Guest>();
  /**
   * Remembers which windows have listeners, without keeping a closed window in memory.
   */
  readonly #watched = new WeakSet<AppWindow>();
  #lastId = 0;

  constructor(browser: Pick<PaneBrowser, "open">) {
    this.#browser = browser;
  }

  /** Answers the id by which the window knows it. */
  async create(window: AppWindow, url: string): Promise<number> {
    if (toBrowser(url) === null) throw new Error("The Browser pane can’t open this address.");
    this.#watch(window);
    // Taken before the page opens, since its events may reach the window under this id before the
    // id has been answered.
    const id = ++this.#lastId;
    const guest = await this.#browser.open({
      state: (state) => window.send("guest:state", id, state),
      frame: (frame) => window.send("guest:frame", id, frame),
      open: (opened) => window.send("browser:open", { webContentsId: id, url: opened }),
      downloadBlocked: (filename) => {
        window.send("browser:download-blocked", { webContentsId: id, filename });
      },
    });
    // A window that closed during the wait had no entry for this page to end, so the page is
    // closed here.
    if (window.isClosed) {
      guest.close();
      throw new Error("The window is closed.");
    }
    this.#guests.set(id, { ...guest, window });
    // Not awaited, so the window gets its id without waiting for the site.
    guest.page.load(url).catch(() => {});
    return id;
  }

  command(window: AppWindow, command: GuestCommand): void {
    const page = this.#pageOf(window, command.id);
    if (!page) return;
    if (command.name === "close") this.#close(command.id);
    else if (command.name === "state") window.send("guest:state", command.id, page.state);
    // A page that is gone takes nothing more.
    else carryOut(page, command).catch(() => {});
  }

  async selectedText(window: AppWindow, id: number): Promise<string> {
    return (await this.#pageOf(window, id)?.selectedText()) ?? "";
  }

  async favicon(window: AppWindow, url: string): Promise<string | null> {
    // The first page found for the window lends its session; a window with none gets null.
    const guest = [...this.#guests.values()].find((each) => each.window === window);
    return guest ? await fetchFavicon(guest.page.session, guest.targetId, url) : null;
  }

  #pageOf(window: AppWindow, id: number): GuestPage | undefined {
    const guest = this.#guests.get(id);
    return guest?.window === window ? guest.page : undefined;
  }

  #close(id: number): void {
    this.#guests.get(id)?.close();
    this.#guests.delete(id);
  }

  #watch(window: AppWindow): void {
    // A second page of the same window adds no further listeners.
    if (this.#watched.has(window)) return;
    this.#watched.add(window);
    const closeAll = () => {
      // A Map allows deleting the current entry during its own iteration.
      for (const [id, guest] of this.#guests) if (guest.window === window) this.#close(id);
    };
    window.onNavigate(closeAll);
    window.onPageGone(closeAll);
    window.onClose(closeAll);
  }
}

async function carryOut(
  page: GuestPage,
  command: Exclude<GuestCommand, { name: "close" | "state" }>,
): Promise<void> {
  switch (command.name) {
    case "load":
      return await page.load(command.value);
    case "back":
      return await page.goBack();
    case "reload":
      return await page.reload();
    case "resize":
      return await page.resize(command.value);
    case "input":
      return await page.input(command.value);
  }
}
