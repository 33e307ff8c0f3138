import { PageInProgress } from "./page-in-progress.tsx";

export function ComputerUseSettings() {
  return <PageInProgress />;
}
