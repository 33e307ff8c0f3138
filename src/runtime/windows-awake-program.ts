import type { AwakeKind } from "./power-blocker.ts";

export interface AwakeProgram {
  readonly file: string;
  readonly args: readonly string[];
}

/** ES_CONTINUOUS with ES_SYSTEM_REQUIRED, and with ES_DISPLAY_REQUIRED too. */
const STATES: Readonly<Record<AwakeKind, number>> = { system: 0x8000_0001, display: 0x8000_0003 };

/**
 * Keeps Windows awake until its input ends. It says "held" when Windows agreed. What a thread asked
 * for lasts as long as the thread, so nothing stays behind when the program is killed.
 */
export function windowsAwakeProgram(kind: AwakeKind): AwakeProgram {
  const script = [
    `$kernel = Add-Type -Namespace Velmora -Name Power -PassThru -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);'`,
    `if ($kernel::SetThreadExecutionState([uint32]${STATES[kind]}) -eq 0) { exit 1 }`,
    "[Console]::Out.WriteLine('held')",
    "[void][Console]::In.ReadLine()",
  ].join("\n");
  const args = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-Command", script];
  return { file: "powershell.exe", args };
}
