import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    pages: { "/growth": () => import("./growth") },
    home: [{ in: ["draft"], column: "notes", order: 10, rare: true, part: later(() => import("./question")) }],
} satisfies Area;
