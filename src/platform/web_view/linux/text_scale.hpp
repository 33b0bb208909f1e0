#pragma once

namespace tarnivel {

// The toolkit's pixels for each logical one of a page: the engine enlarges pages as a whole by what the desktop wants
// for texts. Windows are made as large as their pages by it.
double text_scale();

// Keeps it at what the monitors have room for, also when the desktop changes it while the program runs.
void follow_text_scale();

}
