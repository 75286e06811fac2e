/*
 * Finds the online services' window from any element of the tree.
 */
#include "online/OnlineHost.h"

#include "elements/TElementoGPS.h"

OnlineHost* OnlineHost::Of(TElementoGPS* e) { return e ? dynamic_cast<OnlineHost*>(e->GetMain()) : nullptr; }
