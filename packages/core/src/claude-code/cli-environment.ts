import type { Environment } from "./start-process.ts";

/** What the program needs of the backend's environment. Keys and tokens of other services stay here. */
const PASSED_ENV = new RegExp(
  `^(?:${[
    "PATH|HOME|USER|LOGNAME|SHELL|LANG|LC_.*|TMPDIR|TEMP|TMP|TZ",
    // Windows itself writes "Path".
    "Path|SystemRoot|SYSTEMROOT|windir|COMSPEC|PATHEXT|APPDATA|LOCALAPPDATA|USERPROFILE",
    "HOMEDRIVE|HOMEPATH|ProgramData|ProgramFiles",
    "XDG_.*|DISPLAY|WAYLAND_DISPLAY|DBUS_SESSION_BUS_ADDRESS",
    "HTTP_PROXY|HTTPS_PROXY|http_proxy|https_proxy|NO_PROXY|no_proxy|ALL_PROXY|all_proxy",
    "SSL_CERT_FILE|SSL_CERT_DIR|NODE_EXTRA_CA_CERTS",
  ].join("|")})$`,
);

/** The program's whole environment. By the configuration folder it knows whose sign-in it uses. */
export function cliEnvironment(env: Environment, configDir: string): Environment {
  const passed = Object.entries(env).filter(([name]) => PASSED_ENV.test(name));
  const chosenDir = env.VELMORA_CLAUDE_CODE_CONFIG_DIR || configDir;
  return {
    ...Object.fromEntries(passed),
    ...(chosenDir !== "default" && { CLAUDE_CONFIG_DIR: chosenDir }),
    DISABLE_AUTOUPDATER: "1",
    // A call can last as long as a person takes to answer a question.
    MCP_TOOL_TIMEOUT: "2000000000",
    CLAUDE_CODE_MCP_TOOL_IDLE_TIMEOUT: "0",
    MCP_TIMEOUT: "60000",
    // The conversation has cut long results already.
    MAX_MCP_OUTPUT_TOKENS: "2000000",
    // The model knows all the tools that it is lent, and what it is to remember.
    ENABLE_TOOL_SEARCH: "false",
    CLAUDE_CODE_DISABLE_AUTO_MEMORY: "1",
  };
}
