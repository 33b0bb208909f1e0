import type { Area } from "../../main/area";

export default { pages: { "/champions": () => import("./champions") } } satisfies Area;
