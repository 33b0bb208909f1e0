// The machine's clock can be set while the program runs, and then goes back or jumps ahead. How long something lasts is
// therefore measured by one that nobody sets. It agrees with the machine's as a page begins, so its times outlive a reload.

const began = Date.now() - performance.now();

/** Milliseconds by the steady clock, whole ones. */
export const steadyNow = () => Math.round(began + performance.now());

/** When a time that the program tells is by the steady clock. Ask as soon as it has been told. */
export const steadyTime = (machineTime: number) => steadyNow() + machineTime - Date.now();

/** The other way round, for what the program is told. */
export const machineTime = (steady: number) => Date.now() + steady - steadyNow();

/** What the program has just said of something that ends, with its end by the steady clock. */
export const withSteadyEnd = <T extends { expiresAtMs?: number }>(told: T): T =>
    told?.expiresAtMs === undefined ? told : { ...told, expiresAtMs: steadyTime(told.expiresAtMs) };
