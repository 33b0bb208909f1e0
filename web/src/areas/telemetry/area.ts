import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    settings: { data: () => import("./settings") },
    home: [{ in: ["quiet", "end"], column: "main", order: 5, rare: true, part: later(() => import("./invite")) }],
} satisfies Area;
