/*
 * Shows the picked project on a button that opens a menu of the projects, with an entry for making
 * a new one. The pick belongs to the parent: value comes in and onChange reports out, while the
 * dialog's open state is all that is kept here.
 */
import { ChevronDown, Folder, Plus } from "lucide-react";
import { useState } from "react";
import { useProjects } from "../../client/project-queries.ts";
import { ProjectDialog } from "../../composer/projects/project-dialog.tsx";
import { Button } from "../../kit/button.tsx";
import {
  MenuContent,
  MenuItem,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "../../kit/menu.tsx";

/**
 * Stands for null inside the radio group; onValueChange turns it back, so the parent gets null for
 * no project.
 */
const none = "";

export interface ProjectPickerProps {
  value: string | null;
  onChange: (projectId: string | null) => void;
}

/** Files the new chat under a project. */
export function ProjectPicker({ value, onChange }: ProjectPickerProps) {
  const { data: projects = [] } = useProjects();
  const [isCreating, setIsCreating] = useState(false);
  // An id that isn't in the list, or whose list is still loading, finds nothing. The button then
  // reads Project and the menu marks No project, though the parent's value stays as it was.
  const chosen = projects.find(({ id }) => id === value);
  return (
    <>
      <MenuRoot>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              leadingIcon={Folder}
              trailingIcon={ChevronDown}
              className="text-secondary"
            />
          }
        >
          {chosen?.name ?? "Project"}
        </MenuTrigger>
        <MenuContent>
          <MenuRadioGroup
            value={chosen?.id ?? none}
            onValueChange={(id) => onChange(id === none ? null : id)}
          >
            <MenuRadioItem value={none}>No project</MenuRadioItem>
            {projects.length > 0 && <MenuSeparator />}
            {projects.map(({ id, name }) => (
              <MenuRadioItem key={id} value={id} icon={Folder}>
                {name}
              </MenuRadioItem>
            ))}
          </MenuRadioGroup>
          <MenuSeparator />
          <MenuItem icon={Plus} onClick={() => setIsCreating(true)}>
            New project…
          </MenuItem>
        </MenuContent>
      </MenuRoot>
      <ProjectDialog open={isCreating} onOpenChange={setIsCreating} />
    </>
  );
}
