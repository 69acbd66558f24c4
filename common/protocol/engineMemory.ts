/**
 * The memory that the engine service gets when nobody chose a figure: three quarters of the machine's, but 8 GiB left
 * to the app and the system, and never less than half. A plain share of three quarters outgrew the physical memory
 * under load.
 */
export function defaultHeapGiB(machineBytes: number): number {
  const total = machineBytes / 2 ** 30;
  return Math.max(1, Math.floor(Math.min(0.75 * total, Math.max(total - 8, 0.5 * total))));
}
