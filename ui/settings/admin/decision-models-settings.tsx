import { PageInProgress } from "../page-in-progress.tsx";

export function DecisionModelsSettings() {
  return <PageInProgress />;
}
