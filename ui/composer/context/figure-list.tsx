/** Names at the start of their lines, figures at the end; what is undefined is left out. */
export function FigureList({ figures }: { figures: Readonly<Record<string, string | undefined>> }) {
  return (
    <dl className="text-sm leading-6">
      {Object.entries(figures).map(
        ([name, figure]) =>
          figure !== undefined && (
            <div key={name} className="flex justify-between gap-4">
              <dt className="text-secondary">{name}</dt>
              <dd className="tabular-nums">{figure}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
