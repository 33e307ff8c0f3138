import { PageInProgress } from "../page-in-progress.tsx";

export function CapabilitiesSettings() {
  return <PageInProgress />;
}
