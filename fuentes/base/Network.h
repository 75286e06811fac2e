#pragma once

// Whether this machine is on any network beside its own loopback. It says nothing about the internet.
bool iPhone_InternetOpen();
