import { PageInProgress } from "./page-in-progress.tsx";

export function HelpSettings() {
  return <PageInProgress />;
}
