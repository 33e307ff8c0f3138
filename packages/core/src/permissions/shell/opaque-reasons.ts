/** Constructs whose effect can't be known before a line runs, as "This command uses …." names them. */
export const COMMAND_SUBSTITUTION = "command substitution";
export const PROCESS_SUBSTITUTION = "process substitution";
export const UNREADABLE = "quotes, escapes or braces that can’t be read reliably";
export const HERE_DOCUMENT = "a here-document";
export const PARENTHESES = "parentheses inside a command";
export const CASE_STATEMENT = "a case statement";
export const FUNCTION_DEFINITION = "a function definition";
export const ALIAS_DEFINITION = "an alias definition";
export const VARIABLE_COMMAND = "a command name that comes from a variable";
export const GNU_PARALLEL = "GNU parallel, which builds the commands it runs";
export const SHELL_INPUT = "a shell reading commands from its input";
export const TOO_MUCH = "more nested or expanded text than can be checked";
export const runsUnseenCode = (word: string) =>
  `\`${word}\` runs code that can't be checked in advance`;
