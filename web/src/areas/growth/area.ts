import type { Area } from "../../main/area";

export default { pages: { "/growth": () => import("./growth") } } satisfies Area;
