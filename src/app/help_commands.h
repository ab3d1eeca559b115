// help_commands.h: the help pages and the about box.
#pragma once

#include <string>

namespace kdx {

std::string GetVersionText();  // also in the first line of the defaults file

void AboutCommand();                 // command 120
void HelpTopicCommand(int command);  // commands 121, 122, 125 to 127 and 129: a page for each
void HelpIndexCommand();             // command 124
void HelpOnHelpCommand();            // command 123
void ShapeRouterHelpCommand();       // command 128

}  // namespace kdx
