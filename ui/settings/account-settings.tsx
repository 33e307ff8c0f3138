import { PageInProgress } from "./page-in-progress.tsx";

export function AccountSettings() {
  return <PageInProgress />;
}
