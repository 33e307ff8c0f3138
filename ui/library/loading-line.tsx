import { Spinner } from "../kit/spinner.tsx";

/** Stands for a page's content until it is there. */
export function LoadingLine({ label }: { label: string }) {
  return (
    <div className="grid flex-1 place-items-center py-16 text-muted">
      <Spinner size="md" label={label} />
    </div>
  );
}
