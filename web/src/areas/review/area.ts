import type { Area } from "../../main/area";
import { later } from "../../main/later";

export default {
    pages: {
        "/matches/:id/review": () => import("./review"),
        "/matches/:id/scenes": () => import("./scenes"),
    },
    home: [{ in: ["quiet", "end"], column: "main", order: 10, part: later(() => import("./home")) }],
} satisfies Area;
