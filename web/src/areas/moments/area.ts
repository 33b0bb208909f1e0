import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    pages: { "/matches/moments": () => import("./moments") },
    home: [{ in: ["quiet", "lobby", "end"], column: "main", order: 5, rare: true, part: later(() => import("./home")) }],
} satisfies Area;
