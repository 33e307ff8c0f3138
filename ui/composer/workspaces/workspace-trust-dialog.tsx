/*
 * Shows the first question waiting in the trustQuestions store and passes the person's answer back
 * to it. Each click settles only the question on screen; another can show once the store puts it
 * first.
 */
import { Folder } from "lucide-react";
import { trustQuestions } from "../../client/workspace-trust.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Icon } from "../../kit/icon.tsx";

/** Asks before the agent may work in a folder. The window has one. */
export function WorkspaceTrustDialog() {
  const [first] = trustQuestions.useWaiting();
  if (!first) return null;
  // Closing the dialog answers false just as Cancel does, so whoever asked isn't left waiting.
  const { question, answer } = first;
  // With the path as key, a question about another folder mounts the content anew, and autoFocus
  // takes effect again.
  return (
    <DialogRoot open onOpenChange={(open) => !open && answer(false)}>
      <Dialog
        key={question.path}
        title="Trust this workspace?"
        description="Velmora's agent may read, write, or run commands in this folder, as you. Only go on if you trust what is in it."
      >
        <p
          data-selectable=""
          className="flex items-center gap-2 rounded-md bg-code-background px-3 py-2 font-mono text-sm [overflow-wrap:anywhere]"
        >
          <Icon icon={Folder} className="text-muted" />
          {question.path}
        </p>
        {question.host && <p className="mt-1.5 text-muted">on {question.host}</p>}
        <DialogFooter>
          <Button onClick={() => answer(false)}>Cancel</Button>
          <Button variant="primary" autoFocus onClick={() => answer(true)}>
            Trust workspace
          </Button>
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}
