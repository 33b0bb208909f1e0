import type { Area } from "../../main/area";

export default { settings: { "voice-input": () => import("./settings") } } satisfies Area;
