/*
 * Takes the service, the home folder and the sign-in state from the front of the arguments, then
 * runs a sign-in command or a conversation with the rest.
 */
import { runAuth } from "./auth-commands.ts";
import { converse } from "./conversation.ts";
import { readOptions } from "./options.ts";
import { post } from "./scripted-service.ts";
import { SignInFile } from "./sign-in-file.ts";

const [service = "", home = "", signedIn, ...args] = process.argv.slice(2);
// What the shell in front of this program adds.
const { PWD, OLDPWD, SHLVL, _, ...env } = process.env;
const configDir = env.CLAUDE_CONFIG_DIR ?? home;
const signIn = new SignInFile(configDir, signedIn === "true");

// Comes before the options are read, so a refused command line is reported as well.
await post(service, "/cli/started", { pid: process.pid, args, env, cwd: process.cwd() });
if (args[0] === "auth") process.exitCode = await runAuth(args.slice(1), signIn);
else await converse({ service, configDir, signIn, options: readOptions(args) });
// Without an argument this keeps the exit code set above.
process.exit();
