const dollars = new Intl.NumberFormat("en-US", { style: "currency", currency: "USD" });

/** "$1,234.50"; what is too little to show as cents is "<$0.01". */
export const formatUsd = (amount: number) =>
  amount > 0 && amount < 0.005 ? "<$0.01" : dollars.format(amount);
