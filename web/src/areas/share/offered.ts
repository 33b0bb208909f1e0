import { call } from "../../shared/call";
import { source } from "../../shared/source";

/** A service without rooms says so before anybody looks for them. */
export const roomsOffered = source({ ask: async () => (await call<{ offered: boolean }>("rooms_offered")).offered, everyones: true });
