import { PageInProgress } from "./page-in-progress.tsx";

export function SystemSettings() {
  return <PageInProgress />;
}
