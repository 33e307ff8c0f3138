import { useSplitCell } from "../../client/split-cell.ts";
import { Button } from "../../kit/button.tsx";

/** All that is left of a page whose conversation can't be shown. */
export function LoadFailure({ message }: { message: string | null }) {
  const cell = useSplitCell();
  return (
    <div className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center text-secondary">
      <p role="alert">{message}</p>
      {cell && (
        <Button size="sm" onClick={cell.close}>
          Close split view
        </Button>
      )}
    </div>
  );
}
