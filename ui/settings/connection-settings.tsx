import { PageInProgress } from "./page-in-progress.tsx";

export function ConnectionSettings() {
  return <PageInProgress />;
}
