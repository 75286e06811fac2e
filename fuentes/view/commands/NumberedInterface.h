#pragma once

class DString;
class TVisor_VarnoGPS;

// Lets a caller from outside ask for things by number. The arguments are joined by ",", and are used up.
// Answers 1 when it was done.
int ExecVarnoGPSAPI(TVisor_VarnoGPS& view, int number, DString& arguments);
