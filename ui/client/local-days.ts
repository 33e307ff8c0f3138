/** `YYYY-MM-DD`, as the person's own calendar has it. */
export function localDayKey(date: Date): string {
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((n) => String(n).padStart(2, "0"));
  return `${date.getFullYear()}-${month}-${day}`;
}

/** The last so many days up to today, oldest first. Not every day has 24 hours. */
export function lastLocalDays(count: number, now = Date.now()): string[] {
  const today = new Date(now);
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  return Array.from({ length: count }, (_, index) =>
    localDayKey(new Date(year, month, day - count + 1 + index, 12)),
  );
}
