/*
 * Lists the skills that a person has in a workspace, and installs or removes skills. The list
 * joins two sources by name: the skills that were found, and the records of what was installed.
 */
import type { Extensions } from "../../extensions/find-extensions.ts";
import { callerDevice } from "../clients/caller-device.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const skillHandlers: HandlerFamily = (services) => ({
  "skills.list": async ({ workspaceId = null }, context) => {
    const device = callerDevice(services, context, "home");
    // Neither lookup needs the other, so they run side by side; if one fails, the whole list
    // fails.
    const [{ skills, home }, installed] = await Promise.all([
      services.extensionsFor(me(context).id, workspaceId, device),
      services.installs.skills(),
    ]);
    /** Others of the same name come from somewhere else. */
    const lockedAs = ({ scope, location, name }: Extensions["skills"][number]) =>
      scope === "global" && location === "host" ? installed.get(name) : undefined;
    return skills.map((skill) => {
      const { name, description, scope, disableModelInvocation, warnings, location } = skill;
      // A project's skill that shares its name with an installed one gets nothing here, so it is
      // listed with `installed` as null.
      const locked = lockedAs(skill);
      // The device's name is added only to skills that lie in the home of a known device.
      // Elsewhere the key is missing.
      return {
        name,
        description,
        scope,
        manualOnly: disableModelInvocation,
        warnings: [...warnings],
        installed: locked
          ? { source: locked.source, sha: locked.sha, installedAt: locked.installedAt }
          : null,
        ...(location === "home" && home?.device && { device: home.device.name }),
      };
    });
  },

  "skills.install": async ({ source, replace }) => ({
    installed: await services.installs.addSkills(source, replace),
  }),

  "skills.uninstall": async ({ name }) => {
    await services.installs.removeSkill(name);
    return { ok: true };
  },
});
