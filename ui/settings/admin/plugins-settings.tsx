import { PageInProgress } from "../page-in-progress.tsx";

export function PluginsSettings() {
  return <PageInProgress />;
}
