/*
 * Maps the addresses of the app to its pages, all of them under one root that draws the layout.
 * Page components are imported when they are needed, so they stay out of the first download.
 * Search parameters pass through validators that turn missing or malformed values into undefined
 * before a page reads them. The pages under /work sit inside a further route that can send the
 * person elsewhere.
 */
import {
  createRootRoute,
  createRoute,
  lazyRouteComponent,
  redirect,
  retainSearchParams,
} from "@tanstack/react-router";
import { AppLayout } from "./app-layout.tsx";
import { customizeSearch, homeSearch, textFields } from "./search-fields.ts";
import { SeparateWork } from "./separate-work.tsx";

/**
 * These fields are declared on the root because they may accompany any page; the settings overlay,
 * for instance, opens over whichever page is showing when the address has settings.
 */
const root = createRootRoute({
  component: AppLayout,
  validateSearch: textFields("settings", "row", "memory", "solo"),
  // A window that shows one session only stays one when it is reloaded, wherever the person went in it.
  search: { middlewares: [retainSearchParams<{ solo?: string | undefined }>(["solo"])] },
});

/**
 * A function, as the router asks for, so that a route can refer to its parent without needing it
 * at once.
 */
const getParentRoute = () => root;

/** The page is made afresh for another value of the parameter. */
const afresh = (name: string) => ({
  // Going from /chat/a to /chat/b changes the value from “a” to “b”, so the component is mounted
  // anew and its local state is dropped. A change of the search parameters alone leaves it
  // mounted. Routes without this keep their component, and its state, when the parameter changes.
  remountDeps: ({ params }: { params: object }) => (params as Record<string, string>)[name],
});

/**
 * Shared by the start pages of /work and /code, so both accept the same fields.
 */
const whereToWork = textFields("workspace", "host", "group");

/**
 * Has an id and no path, so it adds nothing to the address and its children spell out /work in
 * full. Its component shows them, redirects to the matching chat, or renders nothing while it is
 * not yet known which applies.
 */
const separateWork = createRoute({ getParentRoute, id: "work", component: SeparateWork });

export const routeTree = root.addChildren([
  createRoute({
    getParentRoute,
    path: "/",
    component: lazyRouteComponent(() => import("../sessions/home-page.tsx")),
    validateSearch: homeSearch,
  }),
  createRoute({
    getParentRoute,
    path: "/chat/$sessionId",
    component: lazyRouteComponent(() => import("../sessions/chat-page.tsx")),
    ...afresh("sessionId"),
  }),
  separateWork.addChildren([
    createRoute({
      // Must name the same parent as the addChildren call around it; with the root here, the
      // route's types and its actual place in the tree would disagree.
      getParentRoute: () => separateWork,
      path: "/work",
      component: lazyRouteComponent(() => import("../sessions/work-home-page.tsx")),
      validateSearch: whereToWork,
    }),
    createRoute({
      getParentRoute: () => separateWork,
      path: "/work/$sessionId",
      component: lazyRouteComponent(() => import("../sessions/work-session-page.tsx")),
      ...afresh("sessionId"),
    }),
  ]),
  createRoute({
    getParentRoute,
    path: "/live/$sessionId",
    component: lazyRouteComponent(() => import("../sessions/live-page.tsx")),
    ...afresh("sessionId"),
  }),
  createRoute({
    getParentRoute,
    path: "/code",
    component: lazyRouteComponent(() => import("../sessions/code-home-page.tsx")),
    validateSearch: whereToWork,
  }),
  createRoute({
    getParentRoute,
    path: "/code/$sessionId",
    component: lazyRouteComponent(() => import("../sessions/code-session-page.tsx")),
    validateSearch: textFields("split"),
  }),
  createRoute({
    getParentRoute,
    path: "/projects",
    component: lazyRouteComponent(() => import("../library/projects-page.tsx")),
  }),
  createRoute({
    getParentRoute,
    path: "/projects/$projectId",
    component: lazyRouteComponent(() => import("../library/project-page.tsx")),
    ...afresh("projectId"),
  }),
  createRoute({
    getParentRoute,
    path: "/artifacts",
    component: lazyRouteComponent(() => import("../library/artifacts-page.tsx")),
  }),
  createRoute({
    getParentRoute,
    path: "/images",
    component: lazyRouteComponent(() => import("../library/images-page.tsx")),
  }),
  createRoute({
    getParentRoute,
    path: "/customize",
    component: lazyRouteComponent(() => import("./customize-page.tsx")),
    validateSearch: customizeSearch,
  }),
  createRoute({
    getParentRoute,
    path: "/join/$fragment",
    component: lazyRouteComponent(() => import("../coop/join-page.tsx")),
    ...afresh("fragment"),
  }),
  createRoute({
    getParentRoute,
    path: "/link",
    component: lazyRouteComponent(() => import("./terminal-sign-in/terminal-sign-in-page.tsx")),
    validateSearch: textFields("code"),
  }),
  // The start screens read invites from the address themselves; whoever is signed in needs none.
  createRoute({
    getParentRoute,
    path: "/invite/$token",
    // The redirect is thrown before anything loads, which is why the route has no component.
    // Replacing the history entry keeps the Back button from returning to the invite and being
    // redirected again.
    beforeLoad: () => {
      throw redirect({ to: "/", replace: true });
    },
  }),
]);
