import {
  createRootRoute,
  createRoute,
  lazyRouteComponent,
  redirect,
  retainSearchParams,
} from "@tanstack/react-router";
import { AppLayout } from "./app-layout.tsx";
import { page } from "./page.ts";
import { customizeSearch, homeSearch, textFields } from "./search-fields.ts";
import { SeparateWork } from "./separate-work.tsx";

const root = createRootRoute({
  component: AppLayout,
  validateSearch: textFields("settings", "row", "memory", "solo"),
  // A window that shows one session only stays one when it is reloaded, wherever the person went in it.
  search: { middlewares: [retainSearchParams<{ solo?: string | undefined }>(["solo"])] },
});

const getParentRoute = () => root;

/** The page is made afresh for another value of the parameter. */
const afresh = (name: string) => ({
  remountDeps: ({ params }: { params: object }) => (params as Record<string, string>)[name],
});

const whereToWork = textFields("workspace", "host", "group");

const separateWork = createRoute({ getParentRoute, id: "work", component: SeparateWork });

export const routeTree = root.addChildren([
  createRoute({
    getParentRoute,
    path: "/",
    component: page("sessions/home-page"),
    validateSearch: homeSearch,
  }),
  createRoute({
    getParentRoute,
    path: "/chat/$sessionId",
    component: page("sessions/chat-page"),
    ...afresh("sessionId"),
  }),
  separateWork.addChildren([
    createRoute({
      getParentRoute: () => separateWork,
      path: "/work",
      component: page("sessions/work-home-page"),
      validateSearch: whereToWork,
    }),
    createRoute({
      getParentRoute: () => separateWork,
      path: "/work/$sessionId",
      component: page("sessions/work-session-page"),
      ...afresh("sessionId"),
    }),
  ]),
  createRoute({
    getParentRoute,
    path: "/live/$sessionId",
    component: page("sessions/live-page"),
    ...afresh("sessionId"),
  }),
  createRoute({
    getParentRoute,
    path: "/code",
    component: page("sessions/code-home-page"),
    validateSearch: whereToWork,
  }),
  createRoute({
    getParentRoute,
    path: "/code/$sessionId",
    component: page("sessions/code-session-page"),
    validateSearch: textFields("split"),
  }),
  createRoute({ getParentRoute, path: "/projects", component: page("library/projects-page") }),
  createRoute({
    getParentRoute,
    path: "/projects/$projectId",
    component: page("library/project-page"),
    ...afresh("projectId"),
  }),
  createRoute({ getParentRoute, path: "/artifacts", component: page("library/artifacts-page") }),
  createRoute({ getParentRoute, path: "/images", component: page("library/images-page") }),
  createRoute({
    getParentRoute,
    path: "/customize",
    component: lazyRouteComponent(() => import("./customize-page.tsx")),
    validateSearch: customizeSearch,
  }),
  createRoute({
    getParentRoute,
    path: "/join/$fragment",
    component: page("coop/join-page"),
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
    beforeLoad: () => {
      throw redirect({ to: "/", replace: true });
    },
  }),
]);
