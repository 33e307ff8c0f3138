import { PageInProgress } from "./page-in-progress.tsx";

export function SkillsSettings() {
  return <PageInProgress />;
}
