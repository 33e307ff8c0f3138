import { PageInProgress } from "../page-in-progress.tsx";

export function ModelsSettings() {
  return <PageInProgress />;
}
