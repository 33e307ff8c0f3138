/*
 * Mounts a page of its own with a button that opens the settings dialog, wired to the shared query
 * client and a router. The root component stays on screen for all addresses, since both child
 * routes render nothing.
 */
import "../kit/styles.css";
import { QueryClientProvider } from "@tanstack/react-query";
import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  Outlet,
  RouterProvider,
} from "@tanstack/react-router";
import { createRoot } from "react-dom/client";
import { usePrefs } from "../client/prefs-queries.ts";
import { queryClient } from "../client/query-client.ts";
import { ServerEventSync } from "../client/server-event-sync.tsx";
import { useOpenSettings } from "../client/settings-address.ts";
import { useAppearance } from "../client/use-appearance.ts";
import { Button } from "../kit/button.tsx";
import { Toaster } from "../kit/toaster.tsx";
import { SettingsDialog } from "../settings/settings-dialog.tsx";

/**
 * Runs inside both the query provider and the router, which its hooks and children can therefore
 * rely on.
 */
function Root() {
  useAppearance(usePrefs().prefs);
  const open = useOpenSettings();
  return (
    <main className="p-6">
      <Button onClick={() => open()}>Settings</Button>
      <Outlet />
      <SettingsDialog />
      <ServerEventSync />
      <Toaster />
    </main>
  );
}

const rootRoute = createRootRoute({ component: Root });
/**
 * The "$" path matches whatever "/" does not, so an address without a page of its own still shows
 * `Root` with its dialog.
 */
const anyRoute = createRoute({ getParentRoute: () => rootRoute, path: "$", component: () => null });
const home = createRoute({ getParentRoute: () => rootRoute, path: "/", component: () => null });
/**
 * Keeps the route after the "#", so a reload asks the server for the same HTML page.
 */
const router = createRouter({
  routeTree: rootRoute.addChildren([home, anyRoute]),
  history: createHashHistory(),
});

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <QueryClientProvider client={queryClient}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  );
}
