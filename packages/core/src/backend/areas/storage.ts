/*
 * Builds the ground that other areas stand on: the database, the blobs, the settings, the secrets
 * and the repositories over them. One database handle is shared by the repositories and the blob
 * store, and one file access by the settings and the prompt overrides. The build is asynchronous
 * because folders must be made private and configuration loaded before the services are handed
 * out.
 */
import { join } from "node:path";
import { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { FileRepo } from "../../files/file-repo.ts";
import { NodeWorkspaceFs } from "../../fs/local-files.ts";
import { keepPrivate } from "../../fs/private-folder.ts";
import { sweepTemporary } from "../../fs/sweep-temporary.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import { GroupRepo } from "../../projects/group-repo.ts";
import { ProjectRepo } from "../../projects/project-repo.ts";
import { SecretStore } from "../../secrets/secret-store.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { SettingsService } from "../../settings/settings-service.ts";
import { BlobAccess } from "../../store/blob-access.ts";
import { BlobStore } from "../../store/blob-store.ts";
import type { Database } from "../../store/database.ts";
import { openDatabase } from "../../store/open-database.ts";
import type { Area } from "../area.ts";
import { artifactHandlers } from "../handlers/artifacts.ts";
import { fileHandlers } from "../handlers/files.ts";
import { groupHandlers } from "../handlers/groups.ts";
import { instructionHandlers } from "../handlers/instructions.ts";
import { projectHandlers } from "../handlers/projects.ts";
import { secretHandlers } from "../handlers/secrets.ts";
import { settingsHandlers } from "../handlers/settings.ts";
import type { Services } from "../services.ts";
import { PromptOverrides } from "../settings/prompt-overrides.ts";

export interface StorageServices {
  readonly database: Database;
  readonly blobs: BlobStore;
  readonly blobAccess: BlobAccess;
  /** The backend's access to its own configuration files. */
  readonly configFiles: NodeWorkspaceFs;
  readonly settings: SettingsService;
  readonly secrets: SecretStore;
  /**
   * The platform's own client where it gives one, otherwise a client made over the global `fetch`.
   */
  readonly fetch: HttpFetch;
  readonly sessions: SessionRepo;
  readonly groups: GroupRepo;
  readonly projects: ProjectRepo;
  readonly files: FileRepo;
  readonly artifacts: ArtifactRepo;
  readonly promptOverrides: PromptOverrides;
}

export const storage: Area = {
  build,
  handlers: [
    settingsHandlers,
    secretHandlers,
    groupHandlers,
    projectHandlers,
    fileHandlers,
    artifactHandlers,
    instructionHandlers,
  ],
};

/**
 * Takes only `platform` from the services, so it needs nothing that another area builds.
 */
async function build({ platform }: Services): Promise<StorageServices> {
  const { configDir, dataDir, cipher, logger } = platform;
  // This comes before the database is opened, so that the attempt to close the folders to others
  // precedes the files made in them. A failure is logged for that folder and the start goes on.
  for (const folder of [configDir, dataDir]) {
    await keepPrivate(folder).catch((error) =>
      logger.error(`other accounts of this computer may read ${folder}`, error),
    );
  }
  // The blob store below gets this same handle together with its folder, so both have to point
  // into the same `dataDir`.
  const database = openDatabase(join(dataDir, "velmora.db"));
  const blobFolder = join(dataDir, "blobs");
  const blobs = new BlobStore(database, blobFolder);
  // Not awaited, so the start doesn't wait for the sweep. The `catch` is needed because nobody
  // else would handle its rejection.
  sweepTemporary([configDir, dataDir, blobFolder]).catch((error) =>
    logger.error("removing unfinished files failed", error),
  );
  const configFiles = new NodeWorkspaceFs();
  const settings = new SettingsService(configFiles, configDir);
  // Awaited, so whoever receives the services finds the settings loaded. Watching begins only
  // after this first load.
  await settings.load();
  settings.watch();
  // Shares `configFiles` with the settings but reads its own folder, `prompts`, and is loaded
  // before the build returns too.
  const promptOverrides = new PromptOverrides(configFiles, join(configDir, "prompts"), logger);
  await promptOverrides.load();
  return {
    database,
    blobs,
    blobAccess: new BlobAccess(database),
    configFiles,
    settings,
    secrets: new SecretStore(database, cipher),
    fetch: platform.fetch ?? plainHttpFetch(globalThis.fetch, { pinnedOnly: true }),
    sessions: new SessionRepo(database),
    groups: new GroupRepo(database),
    projects: new ProjectRepo(database),
    files: new FileRepo(database, blobs),
    artifacts: new ArtifactRepo(database),
    promptOverrides,
  };
}
