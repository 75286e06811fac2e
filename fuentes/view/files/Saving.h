#pragma once

class TElementoGPS;
class TVisor_VarnoGPS;

bool NeedsName(const TElementoGPS& file);  // saving it asks for one
// Closes all that is open, without a question. `closing`: the program ends, and keeps its workspace first.
void Clear_All_2(TVisor_VarnoGPS& view, bool closing);
