import { Button } from "../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../kit/dialog.tsx";

interface ServerFormFooterProps {
  testLabel: string;
  isTesting: boolean;
  onTest: () => void;
  /** To the choice of another kind of server. */
  onBack?: (() => void) | undefined;
  submitLabel: string;
  isSaving: boolean;
}

/** The buttons of a form for a server, which can be tried out before it is saved. */
export function ServerFormFooter(props: ServerFormFooterProps) {
  const { testLabel, isTesting, onTest, onBack, submitLabel, isSaving } = props;
  return (
    <DialogFooter>
      <Button className="mr-auto" loading={isTesting} onClick={onTest}>
        {testLabel}
      </Button>
      {onBack && (
        <Button variant="ghost" onClick={onBack}>
          Back
        </Button>
      )}
      <DialogClose render={<Button>Cancel</Button>} />
      <Button type="submit" variant="primary" loading={isSaving}>
        {submitLabel}
      </Button>
    </DialogFooter>
  );
}
