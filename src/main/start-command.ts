import { isAbsolute, join, resolve } from "node:path";
import { isAppLink } from "./openings/invite-route.ts";

/** What starts the app again as it was started, without its arguments. */
export function startCommand(): readonly string[] {
  return [
    process.execPath,
    ...process.execArgv.map(absoluteOption),
    join(import.meta.dirname, "main.ts"),
  ];
}

/** A file that Node.js loads first may have been named from the folder of that start. */
const absoluteOption = (option: string) => (option.startsWith("./") ? resolve(option) : option);

/** People name folders from where they called npm, which runs this elsewhere. */
export function startArguments(args: readonly string[], calledIn: string | undefined): string[] {
  return args.map((argument) =>
    isAppLink(argument) || isAbsolute(argument) ? argument : resolve(calledIn ?? "", argument),
  );
}
