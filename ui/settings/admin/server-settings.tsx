import { PageInProgress } from "../page-in-progress.tsx";

export function ServerSettings() {
  return <PageInProgress />;
}
