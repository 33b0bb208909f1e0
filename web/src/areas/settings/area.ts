import type { Area } from "../../main/area";

const page = () => import("./page");

export default {
    pages: { "/settings": page, "/settings/:group": page },
    settings: { testers: () => import("./testers") },
} satisfies Area;
