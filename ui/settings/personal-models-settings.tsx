import { PageInProgress } from "./page-in-progress.tsx";

export function PersonalModelsSettings() {
  return <PageInProgress />;
}
