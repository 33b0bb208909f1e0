import { source } from "./source";

/** Where an update stands, as the program tells it. */
export interface UpdateStatus {
    type: string;
    version?: string;
    body?: string | null;
    downloaded?: number;
    contentLength?: number | null;
    updateKind?: "component";
    message?: string;
    /** Of an answer: what the player asked for has to wait for the end of the match. */
    deferred?: boolean;
}

export const update = source<UpdateStatus>({
    ask: "runtime_get_update_status",
    event: "tarn:update-status",
    brings: "value",
    everyones: true,
});
