import type { AppWindows } from "../windows/app-windows.ts";
import type { FolderOpener } from "./folder-opener.ts";
import { inviteRoute, isAppLink } from "./invite-route.ts";

export interface OpeningNeeds {
  readonly windows: Pick<AppWindows, "open" | "bringForward" | "list">;
  readonly folders: Pick<FolderOpener, "open">;
  readonly isHidden: boolean;
  readonly log: (line: string) => void;
}

/** What the app was started with, the first time and while it runs. */
export class AppOpenings {
  readonly #needs: OpeningNeeds;
  readonly #folders: readonly string[];
  /** Where the first window opens. */
  #route: string | null = null;
  #isReady = false;

  constructor(args: readonly string[], needs: OpeningNeeds) {
    this.#needs = needs;
    this.#folders = args.filter((argument) => !isAppLink(argument));
    // The last link decides, also when it leads nowhere.
    for (const link of args.filter(isAppLink)) this.#route = inviteRoute(link);
  }

  /** Opens the first window. From then on a later start reaches the windows. */
  async first(): Promise<void> {
    this.#isReady = true;
    await this.#needs.windows.open(this.#route ?? undefined);
    await this.#needs.folders.open(this.#folders);
  }

  async again(args: readonly string[]): Promise<void> {
    const { windows, folders, isHidden, log } = this.#needs;
    log("opened again");
    const link = args.find(isAppLink);
    if (link) return await this.invite(link);
    if (!this.#isReady) return;
    if (!isHidden || windows.list().length === 0) await windows.bringForward();
    await folders.open(args);
  }

  async invite(link: string): Promise<void> {
    const route = inviteRoute(link);
    if (!route) return;
    if (this.#isReady) await this.#needs.windows.bringForward(route);
    else this.#route = route;
  }
}
