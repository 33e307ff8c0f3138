import { PageInProgress } from "../page-in-progress.tsx";

export function AdminConnectorsPage() {
  return <PageInProgress />;
}
