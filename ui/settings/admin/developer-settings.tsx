import { PageInProgress } from "../page-in-progress.tsx";

export function DeveloperSettings() {
  return <PageInProgress />;
}
