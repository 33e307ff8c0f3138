interface Placed {
  readonly displayName: string;
  readonly favorite: boolean;
  readonly order: number;
}

const names = new Intl.Collator();

/** Sorts shared models as people see them: what an admin chose for them goes before their names. */
export function byPlace(a: Placed, b: Placed): number {
  return Number(b.favorite) - Number(a.favorite) || a.order - b.order || byName(a, b);
}

export function byName(a: Pick<Placed, "displayName">, b: Pick<Placed, "displayName">): number {
  return names.compare(a.displayName, b.displayName);
}
