import { PageInProgress } from "./page-in-progress.tsx";

export function UsageSettings() {
  return <PageInProgress />;
}
