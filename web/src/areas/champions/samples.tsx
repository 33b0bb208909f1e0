import type { Samples } from "../../../gallery/sample";
import { pool } from "../../pool/samples";

const opinion = {
    access: { granted: true },
    roles: { MID: { summary: "Safe picks against most lanes.", champions: [{ championId: 103, summary: "Strong this patch." }] } },
};
const refusal = (reason: string) => ({ access: { granted: false, reason }, roles: {} });

export default {
    full: { address: "/champions", answers: { bp_pool_snapshot: pool, bp_pool_health: opinion } },
    "signed out": { address: "/champions", answers: { bp_pool_snapshot: { enabled: false }, bp_pool_health: refusal("login_required") } },
} satisfies Samples;
