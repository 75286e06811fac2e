// The machine's network interfaces.
#include "base/Network.h"

#include <ifaddrs.h>
#include <net/if.h>

bool iPhone_InternetOpen() {
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return false;
    bool connected = false;
    // An interface may have no address at all, hence the first test. The result tells of a running
    // link with an IP address, not that any server can be reached.
    for (const ifaddrs* i = all; i; i = i->ifa_next)
        connected |= i->ifa_addr &&
                     (i->ifa_addr->sa_family == AF_INET || i->ifa_addr->sa_family == AF_INET6) &&
                     (i->ifa_flags & (IFF_RUNNING | IFF_LOOPBACK)) == IFF_RUNNING;
    freeifaddrs(all);
    return connected;
}
