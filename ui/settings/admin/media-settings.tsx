import { PageInProgress } from "../page-in-progress.tsx";

export function MediaSettings() {
  return <PageInProgress />;
}
