import { PageInProgress } from "../page-in-progress.tsx";

export function SecretsSettings() {
  return <PageInProgress />;
}
