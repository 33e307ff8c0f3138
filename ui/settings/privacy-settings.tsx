import { PageInProgress } from "./page-in-progress.tsx";

export function PrivacySettings() {
  return <PageInProgress />;
}
