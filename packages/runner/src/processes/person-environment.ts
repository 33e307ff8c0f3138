import { delimiter, dirname, join, sep } from "node:path";

/**
 * The environment that commands get: the person's own. When the app was started through npm, or
 * with the Node.js of its own folder, it has additions that would change what a command finds.
 */
export function personEnvironment(env: NodeJS.ProcessEnv, nodePath: string): NodeJS.ProcessEnv {
  const own: NodeJS.ProcessEnv = {};
  const startedByNpm = env.npm_execpath !== undefined;
  for (const [name, value] of Object.entries(env)) {
    const isNpms = name.startsWith("npm_") || (startedByNpm && /^(INIT_CWD|NODE)$/.test(name));
    if (!isNpms && !name.startsWith("VELMORA_")) own[name] = value;
  }
  const added = addedFolders(env, nodePath);
  own.PATH = env.PATH?.split(delimiter)
    .filter((folder) => !added.has(folder) && !folder.endsWith(join("lib", "node-gyp-bin")))
    .join(delimiter);
  return own;
}

/** npm puts the programs of the app's packages, and of every folder above it, before the rest. */
function addedFolders(env: NodeJS.ProcessEnv, nodePath: string): Set<string> {
  const packages = nodePath.lastIndexOf(`${sep}node_modules${sep}`);
  const apps = [
    env.npm_package_json && dirname(env.npm_package_json),
    env.npm_config_local_prefix,
    packages !== -1 && nodePath.slice(0, packages),
  ];
  return new Set(
    apps
      .flatMap((app) => (app ? withFoldersAbove(app) : []))
      .map((folder) => join(folder, "node_modules", ".bin")),
  );
}

function withFoldersAbove(folder: string): string[] {
  const above = dirname(folder);
  return above === folder ? [folder] : [folder, ...withFoldersAbove(above)];
}
