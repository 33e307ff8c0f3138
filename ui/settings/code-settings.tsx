import { PageInProgress } from "./page-in-progress.tsx";

export function CodeSettings() {
  return <PageInProgress />;
}
