#pragma once

// The services that tracks can be shared with. Their list comes from the program's web server at each start,
// and is kept as JSON; their icons go to the temporary folder (tracks/fields/TrackProviderFiles.h). A failed
// request keeps the old list.

// In the background; nothing while the host is a placeholder. TVolGPS::DownloadTrackProviders asks the
// program's.
void RequestTrackProviders(const char* host);
