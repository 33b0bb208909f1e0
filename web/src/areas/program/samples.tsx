import { clickOn, refused, type Samples } from "../../../gallery/sample";

const address = "/settings/program";
const saveLogs = clickOn(".settings-rows .row:last-child .button");

export default {
    "logs saved": {
        address,
        answers: { runtime_export_client_logs: { success: true, path: "/home/lena/Documents/tarnivel-client-logs-1798095185.txt" } },
        after: saveLogs,
    },
    "logs not saved": { address, answers: { runtime_export_client_logs: refused("client_log_export_failed") }, after: saveLogs },
} satisfies Samples;
