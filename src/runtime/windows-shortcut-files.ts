/*
 * Reads and changes shortcut files by running one PowerShell script per call. Both scripts begin
 * with the same lines, which parse the values from the environment and open the shortcut. Reading
 * answers with JSON on the output, updating with its exit code alone, and a run that fails becomes
 * null or false.
 */
import { parseJson, rec, str } from "@velmora/core/loose-values";
import { type RunProgram, runProgram } from "./run-program.ts";
import type { ShortcutFile, ShortcutFiles } from "./shortcut-files.ts";

/** Shortcuts through Windows' own objects for them, which PowerShell reaches. */
export function windowsShortcutFiles(run: RunProgram = runProgram): ShortcutFiles {
  /** The values go in the environment: within the script's text they could be read as commands. */
  const ask = async (script: string, values: Readonly<Record<string, string>>) => {
    // Without the person's profile, whose output could mix with the JSON, and without prompts,
    // which nobody could answer.
    const args = [
      "-NoProfile",
      "-NonInteractive",
      "-ExecutionPolicy",
      "Bypass",
      "-Command",
      script,
    ];
    const env = { ...process.env, VELMORA_SHORTCUT: JSON.stringify(values) };
    const options = { env, timeoutMs: 20_000 };
    return await run("powershell.exe", args, options).catch(() => null);
  };
  return {
    // A path without a file is no failure: Windows gives a new, empty shortcut for it, so the
    // target is then an empty string.
    async read(path) {
      const answer = await ask(READ, { path });
      return answer?.code === 0 ? shortcutIn(answer.stdout) : null;
    },
    // An icon or id left out goes as an empty string, which the script skips, so the shortcut
    // keeps what it had. The file is saved before the id is set, because the id goes into the
    // saved file.
    async update(path, { target, icon, iconIndex = 0, appUserModelId = "" }) {
      // "C:\app.ico" without an index becomes "C:\app.ico,0".
      const location = icon === undefined ? "" : `${icon},${iconIndex}`;
      return (await ask(UPDATE, { path, target, icon: location, id: appUserModelId }))?.code === 0;
    },
  };
}

/**
 * The last comma divides, so "C:\a,b.ico,-3" gives the path "C:\a,b.ico" and the index -3. For
 * ",0" the path is empty and the icon is left out.
 */
function shortcutIn(json: string): ShortcutFile | null {
  const { target, icon } = rec(parseJson(json));
  if (typeof target !== "string") return null;
  // Like "C:\app.ico,0"; without a path when the program's own icon is shown.
  const [, path, index] = /^(.*),(-?\d+)$/.exec(str(icon) ?? "") ?? [];
  return { target, ...(path && { icon: path, iconIndex: Number(index) }) };
}

/**
 * 'Stop' makes any error end the script with a code other than 0, which is all that the callers
 * check.
 */
const OPEN = `
$ErrorActionPreference = 'Stop'
$asked = $env:VELMORA_SHORTCUT | ConvertFrom-Json
$link = (New-Object -ComObject WScript.Shell).CreateShortcut($asked.path)
`;

/**
 * The output is set to UTF-8 so that paths with other letters than English ones arrive whole.
 */
const READ = `${OPEN}
[Console]::OutputEncoding = [Text.Encoding]::UTF8
@{ target = $link.TargetPath; icon = $link.IconLocation } | ConvertTo-Json -Compress
`;

/** The app's id, by which the taskbar groups windows, can only be set in the file's property store. */
const UPDATE = `${OPEN}
$link.TargetPath = $asked.target
if ($asked.icon) { $link.IconLocation = $asked.icon }
$link.Save()
if ($asked.id) {
  Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;
[StructLayout(LayoutKind.Sequential, Pack = 4)]
public struct PropertyKey { public Guid Format; public uint Id; }
[StructLayout(LayoutKind.Sequential)]
public struct PropertyText { public ushort Type; public ushort A, B, C; public IntPtr Text; public IntPtr D; }
[ComImport, Guid("886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
public interface IPropertyStore {
  void GetCount(out uint count);
  void GetAt(uint index, out PropertyKey key);
  void GetValue(ref PropertyKey key, out PropertyText value);
  void SetValue(ref PropertyKey key, ref PropertyText value);
  void Commit();
}
public static class AppId {
  [DllImport("shell32.dll", CharSet = CharSet.Unicode, PreserveSig = false)]
  static extern void SHGetPropertyStoreFromParsingName(string path, IntPtr context, int flags, ref Guid type, out IPropertyStore store);
  public static void Set(string path, string id) {
    Guid type = typeof(IPropertyStore).GUID;
    IPropertyStore store;
    SHGetPropertyStoreFromParsingName(path, IntPtr.Zero, 2, ref type, out store);
    PropertyKey key = new PropertyKey { Format = new Guid("9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3"), Id = 5 };
    PropertyText value = new PropertyText { Type = 31, Text = Marshal.StringToCoTaskMemUni(id) };
    try { store.SetValue(ref key, ref value); store.Commit(); }
    finally { Marshal.FreeCoTaskMem(value.Text); Marshal.ReleaseComObject(store); }
  }
}
'@
  [AppId]::Set($asked.path, $asked.id)
}
`;
