import { call } from "../../shared/call";
import { source } from "../../shared/source";

/** A service without rooms says so before anybody looks for them. One that doesn't answer may do so later. */
export const roomsOffered = source({
    ask: async () => (await call<{ offered: boolean }>("rooms_offered")).offered,
    everyones: true,
    every: 60_000,
    running: (isOffered) => !isOffered,
});
