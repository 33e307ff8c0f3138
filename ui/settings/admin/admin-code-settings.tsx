import { PageInProgress } from "../page-in-progress.tsx";

export function AdminCodeSettings() {
  return <PageInProgress />;
}
