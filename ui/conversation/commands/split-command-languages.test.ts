/*
 * Checks how a command is split by language. Each row holds a command and its expected parts as
 * language and line count, so "md 1" is one line of Markdown.
 */
import { expect, test } from "vitest";
import { splitCommandLanguages } from "./split-command-languages.ts";

// A part such as " 1" has an empty language, since `cat` without a target file names none.
test.each([
  ["cat > notes.md <<'EOF'\n# Hi\nEOF\nls", ["shellscript 1", "md 1", "shellscript 2"]],
  ["python3.12 - <<EOF\na\nb\nEOF", ["shellscript 1", "python 2", "shellscript 1"]],
  ["sudo env A=1 /usr/bin/node <<JS\na\nJS", ["shellscript 1", "javascript 1", "shellscript 1"]],
  ["cd x && tee -a out.json <<X\n{}\nX", ["shellscript 1", "json 1", "shellscript 1"]],
  ["cat <<-EOF\n\ta\n\tEOF", ["shellscript 1", " 1", "shellscript 1"]],
  ["cat <<EOF 2>&1 > Makefile\na:\nEOF", ["shellscript 1", "makefile 1", "shellscript 1"]],
  ["cat <<EOF\nnever ends", ["shellscript 2"]],
  ["grep a <<< text\ntext", ["shellscript 2"]],
  ["Get-ChildItem -Path . | Select-Object Name", ["powershell 1"]],
  ["echo $env:PATH", ["powershell 1"]],
  ["git log --format=x", ["shellscript 1"]],
  ["", []],
])("%j is coloured by who reads it", (command, parts) => {
  const split = splitCommandLanguages(command);
  expect(split.map(({ lines, lang }) => `${lang} ${lines.length}`)).toEqual(parts);
  // Joined again, the parts must give the command back, with no line lost, doubled or moved.
  expect(split.flatMap(({ lines }) => lines).join("\n")).toBe(command);
});
