/*
 * Fills the projects page when there are none yet, explaining what a project is for and offering a
 * button that calls the parent's `onCreate`.
 */
import { Folder } from "lucide-react";
import { Button } from "../../kit/button.tsx";
import { EmptyState } from "../../kit/empty-state.tsx";

export function ProjectsEmptyState({ onCreate }: { onCreate: () => void }) {
  return (
    <EmptyState
      icon={Folder}
      title="Start a project"
      description="Keep related chats together and give every new one the same instructions and files."
      action={
        <Button size="sm" variant="primary" onClick={onCreate}>
          New project
        </Button>
      }
      className="rounded-lg border py-14"
    />
  );
}
