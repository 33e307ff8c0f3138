import { PageInProgress } from "../page-in-progress.tsx";

export function LimitsSettingsPage() {
  return <PageInProgress />;
}
