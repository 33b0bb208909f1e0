import { expect, test } from "vitest";
import { type Diagnostic, connectionState } from "./connection_state";
import { en } from "./texts";

const player = (currentSummoner: Diagnostic["currentSummoner"]): Diagnostic => ({ status: "ready", currentSummoner });

test.each<[Diagnostic | null, string, string]>([
    [player({ gameName: "Ana", tagLine: "EUW" }), "ready", "Ana #EUW"],
    [player({ gameName: "", displayName: "Old name" }), "ready", "Old name"],
    [player(null), "ready", "All set"],
    [{ status: "account_not_ready" }, "partial", "The client is open"],
    [{ status: "transport_unavailable" }, "partial", "The client isn't answering yet"],
    [{ status: "ambiguous_client" }, "partial", "Several clients are open"],
    [{ status: "selection_required" }, "partial", "Your client was closed"],
    [{ status: "not_detected" }, "waiting", "Waiting for the League client"],
    [{}, "waiting", "Connection unknown"],
    [null, "waiting", "Connection unknown"],
])("%o", (diagnostic, mood, title) => {
    expect(connectionState(diagnostic, en)).toMatchObject({ mood, title });
});
