import { createHashHistory, createRouter } from "@tanstack/react-router";
import { AppErrorScreen } from "./app-error-screen.tsx";
import { lastTabRedirect, readLastTab } from "./last-tab.ts";
import { routeTree } from "./route-tree.tsx";
import { parseSearch, stringifySearch } from "./search-text.ts";
import { UnknownPage } from "./unknown-page.tsx";

// The router reads the address when it is made, so this must be settled before.
const start = lastTabRedirect(location.hash, readLastTab());
if (start) history.replaceState(history.state, "", start);

/** Pages live behind the address's hash, so that one file serves them all, wherever it comes from. */
export const AppRouter = createRouter({
  routeTree,
  history: createHashHistory(),
  parseSearch,
  stringifySearch,
  scrollRestoration: false,
  defaultErrorComponent: AppErrorScreen,
  defaultNotFoundComponent: UnknownPage,
});
