import { render } from "preact";
import { temperOf } from "./figure";
import { Pet } from "./pet";

// All windows of the companion show this page; the address says which one it is.
const asked = new URLSearchParams(location.search);

render(<Pet first={temperOf(asked.get("persona"))} />, document.body);
