/*
 * Checks which variables and PATH folders are withheld from commands, first for a start through
 * npm and then for one without it. Both tests add something to the same person's environment and
 * expect it to be gone again.
 */
import { expect, test } from "vitest";
import { personEnvironment } from "./person-environment.ts";

const own = { HOME: "/home/p", GIT_CEILING_DIRECTORIES: "/x", NODE: "mine" };
/**
 * The two `.bin` folders must stay, as neither belongs to /opt/app or a folder above it.
 */
const path = "/home/p/web/node_modules/.bin:./node_modules/.bin:/usr/bin";

test("commands get the person's environment without what the app added to it", () => {
  const added = {
    npm_execpath: "/usr/lib/node_modules/npm/bin/npm-cli.js",
    npm_package_json: "/opt/app/package.json",
    npm_config_cache: "/c",
    INIT_CWD: "/opt/app",
    NODE: "/usr/bin/node",
    VELMORA_DATA_DIR: "/data",
    PATH: `/opt/app/node_modules/.bin:/opt/node_modules/.bin:/node_modules/.bin:/usr/lib/node_modules/npm/node_modules/@npmcli/run-script/lib/node-gyp-bin:${path}`,
  };
  const { NODE, ...others } = own;
  expect(personEnvironment({ ...others, ...added }, "/usr/bin/node")).toEqual({
    ...others,
    PATH: path,
  });
});

test("a person who starts the app without npm keeps everything but our own variables", () => {
  const env = { ...own, PATH: path, VELMORA_RUNNER_DIR: "/r" };
  expect(personEnvironment(env, "/usr/bin/node")).toEqual({ ...own, PATH: path });
  const withOwnNode = { PATH: `/opt/app/node_modules/.bin:${path}` };
  // Cut before `/node_modules/`, this path gives /opt/app, whose `.bin` folder must then go.
  const node = "/opt/app/node_modules/node/bin/node";
  expect(personEnvironment(withOwnNode, node)).toEqual({ PATH: path });
});
