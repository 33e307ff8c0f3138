import { PageInProgress } from "../page-in-progress.tsx";

export function ProvidersSettings() {
  return <PageInProgress />;
}
