/** The server's own spelling of a name: "DPM++ 2M SDE" also finds "dpm++_2m_sde". */
export function pickName(
  names: readonly string[] | undefined,
  wanted: string | undefined,
): string | undefined {
  if (!wanted) return undefined;
  return names?.find((name) => folded(name) === folded(wanted));
}

const folded = (name: string) => name.toLowerCase().replace(/[\s_-]/g, "");
