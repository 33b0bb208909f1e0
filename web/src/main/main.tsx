import { native } from "../shared/native";
document.body.textContent = await native.invoke<string>("runtime_get_app_version");
await native.listen("tarn:lcu-diagnostic", () => (document.body.textContent += " heard"));
await native.invoke("runtime_mark_main_ready");
