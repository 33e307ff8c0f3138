/** Where the usual version managers keep each Node.js, below the home folder. */
const MANAGED = [
  ".nvm/versions/node/*/bin/node",
  ".volta/bin/node",
  ".local/share/fnm/node-versions/*/installation/bin/node",
  ".fnm/node-versions/*/installation/bin/node",
  "Library/Application\\ Support/fnm/node-versions/*/installation/bin/node",
  ".local/share/mise/installs/node/*/bin/node",
  ".asdf/installs/nodejs/*/bin/node",
  ".nodenv/versions/*/bin/node",
  "n/bin/node",
];

/**
 * A script that prints the path of a Node.js that runs the runner, if the machine has one, and ends.
 * What `ssh` starts gets a short PATH: the files that lengthen it are for people's own terminals.
 */
export const FIND_NODE = [
  'runs() { [ -x "$1" ] && "$1" -e "process.exit(parseInt(process.versions.node) < 20 ? 1 : 0)"; }',
  'try() { runs "$1" < /dev/null > /dev/null 2>&1 && echo "$1" && exit; }',
  'try "$(command -v node)"',
  'try "$("$SHELL" -lc "command -v node" < /dev/null 2> /dev/null | tail -n 1)"',
  `for node in ${MANAGED.map((path) => `"$HOME"/${path}`).join(" ")}; do try "$node"; done`,
  "exit 0",
].join("; ");
