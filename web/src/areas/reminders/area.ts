import type { Area } from "../../main/area";

export default { settings: { reminders: () => import("./settings") } } satisfies Area;
