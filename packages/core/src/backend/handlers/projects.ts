/*
 * Manages projects and the files in them. Handlers that take a project id first pass
 * `projectOrThrow`, so nothing is read or changed when that check fails. After a change the
 * person's windows get `projects.changed` without content. Deleting a project also announces the
 * sessions that were in it.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { fileOrThrow, me, projectOrThrow } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { announceSession } from "../sessions/announce-session.ts";

export const projectHandlers: HandlerFamily = (services) => {
  const { projects, files, sessions, broadcasts } = services;
  const projectsChanged = (userId: string) => broadcasts.emitToUser(userId, "projects.changed", {});

  return {
    "projects.list": (_input, context) => projects.list(me(context).id),

    "projects.get": async ({ id }, context) => {
      await projectOrThrow(services, id, context);
      const project = await projects.get(id);
      // The project may be deleted between the check and this read, so it can still be missing.
      if (!project) throw appError("not_found", "Project not found.");
      return { ...project, files: await files.forProject(id) };
    },

    "projects.create": async (project, context) => {
      const { id: userId } = me(context);
      const created = await projects.create({ ...project, userId });
      projectsChanged(userId);
      return created;
    },

    "projects.update": async ({ id, ...change }, context) => {
      await projectOrThrow(services, id, context);
      const updated = await projects.update(id, change);
      projectsChanged(me(context).id);
      return updated;
    },

    "projects.delete": async ({ id }, context) => {
      await projectOrThrow(services, id, context);
      const { id: userId } = me(context);
      const filter = { userId, projectId: id, archived: "all", limit: 10_000 } as const;
      // Read before the project is deleted, as afterwards the sessions could no longer be found by
      // its id. Archived ones are included, up to 10,000 in all.
      const inProject = await sessions.list(filter);
      await projects.delete(id);
      projectsChanged(userId);
      for (const { id: sessionId } of inProject) {
        // Read again so that the announcement shows the session as it is after the deletion; one
        // that has gone since is skipped.
        const session = await sessions.get(sessionId);
        if (session) announceSession(services, session);
      }
      broadcasts.emitToUser(userId, "memory.changed", {});
      return { ok: true };
    },

    "projects.addFile": async ({ projectId, fileId }, context) => {
      await projectOrThrow(services, projectId, context);
      // Both ids come from the client, so the file is checked as well as the project before the
      // two are joined.
      await fileOrThrow(services, fileId, context);
      const added = await files.attachToProject(fileId, projectId);
      // Attaching goes through `files`, so the project itself is touched separately, before the
      // windows are told.
      await projects.touch(projectId);
      projectsChanged(me(context).id);
      return added;
    },

    "projects.removeFile": async ({ projectId, fileId }, context) => {
      await projectOrThrow(services, projectId, context);
      await files.removeFromProject(projectId, fileId);
      projectsChanged(me(context).id);
      return { ok: true };
    },
  };
};
