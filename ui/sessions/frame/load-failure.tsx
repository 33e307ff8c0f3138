/** All that is left of a page whose conversation can't be shown. */
export function LoadFailure({ message }: { message: string | null }) {
  return (
    <p role="alert" className="m-auto max-w-md p-6 text-center text-secondary">
      {message}
    </p>
  );
}
