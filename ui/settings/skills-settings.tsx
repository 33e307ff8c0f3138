/*
 * Lists the skills found without a folder or with a chosen one, and adds the install form for
 * admins. The chosen folder is part of the query key, so each folder has its own cached list.
 * Because those keys share a prefix, the install form can refresh all of them at once.
 */
import { useQuery } from "@tanstack/react-query";
import { useId, useState } from "react";
import { useAccount } from "../client/account-queries.ts";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { Select } from "../kit/select.tsx";
import { settingMeta } from "./setting-meta.ts";
import { SettingsSection } from "./settings-section.tsx";
import { SkillInstall } from "./skills/skill-install.tsx";
import { SkillRow } from "./skills/skill-row.tsx";
import { compareSkills } from "./skills/sort-skills.ts";

/**
 * Stands for no folder in the select, whose values are strings; the request itself leaves the
 * folder out.
 */
const NO_FOLDER_CHOICE = "none";

/** The skills that a session can find, in a folder or without one. */
export function SkillsSettings() {
  const isAdmin = useAccount().account?.role === "admin";
  const { label, description } = settingMeta("skills.list");
  const folderLabel = useId();
  const [chosen, setChosen] = useState(NO_FOLDER_CHOICE);
  const { data: workspaces = [] } = useWorkspaces();
  const folders = workspaces.filter(({ available, scratch }) => available && !scratch);
  // The choice is looked up again on each render. If the chosen folder disappears or becomes
  // unavailable, this falls back to null, and both the select and the query return to no folder.
  const folder = folders.find(({ id }) => id === chosen)?.id ?? null;
  const { data: skills } = useQuery({
    queryKey: [...queryKeys.skills, folder],
    // Skills can also be put in place by other tools or by hand, so the list is fetched again on
    // each mount even if a cached one is still fresh.
    queryFn: () => rpcClient.call("skills.list", folder === null ? {} : { workspaceId: folder }),
    refetchOnMount: "always",
  });

  // While loading, the skills are undefined and neither the empty message nor the list shows.
  // Sorting makes a copy, since the array belongs to the query cache. Scope, name and device
  // together form the row key, as a name alone may occur more than once.
  return (
    <>
      <SettingsSection
        id="skills.list"
        title={label}
        description={description}
        action={
          folders.length > 0 && (
            <div className="flex min-w-0 items-center gap-1">
              <span id={folderLabel} className="text-sm text-muted">
                Project skills from
              </span>
              <Select
                aria-labelledby={folderLabel}
                options={[
                  { value: NO_FOLDER_CHOICE, label: "No folder" },
                  ...folders.map(({ id, name }) => ({ value: id, label: name })),
                ]}
                value={folder ?? NO_FOLDER_CHOICE}
                onValueChange={setChosen}
              />
            </div>
          )
        }
      >
        {skills?.length === 0 && <p className="text-muted">No skills yet.</p>}
        {skills && skills.length > 0 && (
          <ul aria-label="Skills">
            {skills.toSorted(compareSkills).map((skill) => (
              <SkillRow
                key={`${skill.scope} ${skill.name} ${skill.device ?? ""}`}
                skill={skill}
                admin={isAdmin}
              />
            ))}
          </ul>
        )}
      </SettingsSection>
      {isAdmin && <SkillInstall />}
    </>
  );
}
