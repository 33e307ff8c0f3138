import { PageInProgress } from "./page-in-progress.tsx";

export function GeneralSettings() {
  return <PageInProgress />;
}
