import { RouterProvider } from "@tanstack/react-router";
import { AppRouter } from "./app-router.ts";

/** The pages, for whoever is signed in. They load while the window still finds out who that is. */
export default function App() {
  return <RouterProvider router={AppRouter} />;
}
