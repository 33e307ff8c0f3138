import { PageInProgress } from "../page-in-progress.tsx";

export function ActivitySettings() {
  return <PageInProgress />;
}
