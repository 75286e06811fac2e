#pragma once

// Lets the desktop start a program for the addresses of a scheme ("varnoinstallwizard"), which get its first
// argument. The program stays out of the menus. Does nothing when it is so already; false: it can't be
// written.
bool RegisterUrlScheme(const char* scheme, const char* program);
