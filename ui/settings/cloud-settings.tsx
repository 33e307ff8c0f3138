import { PageInProgress } from "./page-in-progress.tsx";

export function CloudSettings() {
  return <PageInProgress />;
}
