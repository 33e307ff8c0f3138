/** A sent text; a command that it begins with stands out. */
export function CommandText({ text }: { text: string }) {
  const command = /^\/[a-z][\w:.-]*(?=\s|$)/i.exec(text)?.[0];
  if (!command) return text;
  return (
    <>
      <span className="text-interactive-text">{command}</span>
      {text.slice(command.length)}
    </>
  );
}
