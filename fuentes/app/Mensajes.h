#pragma once

// A message box over the window in front; returns when it was answered. From a worker's thread it hands over
// to the main one and waits.
//
// The low four bits of the flags are the buttons: 0, 2 OK; 1 OK, Cancel; 3 Yes, No, Cancel; 4 Yes, No. 16
// adds the picture of an error, 32 a question, 64 information. Answers: 6 yes, 7 no, 1 OK, 2 cancel, 0
// otherwise.
int Application_MessageBox(const char* texto, const char* titulo, int flags);  // no title: the program's name
