import { PageInProgress } from "../page-in-progress.tsx";

export function UsersSettings() {
  return <PageInProgress />;
}
