/** For a button that adds a row to the list: the user goes on by typing in it. */
export function typeInNewField(list: ParentNode | null): void {
  const fields = () => [...(list?.querySelectorAll('input') ?? [])];
  const before = fields();
  setTimeout(() =>
    fields()
      .find((field) => !before.includes(field) && !field.disabled)
      ?.select(),
  );
}
