#pragma once

struct TVectorTracksDisp;

// What device jobs ask of the root of the data tree. Main thread.
class ReceiverHost {
public:
    virtual int ChooseTrackToDownload(const TVectorTracksDisp& tracks) = 0;  // its number, or a TrackChoice
    virtual bool SuspendLiveReading() = 0;  // frees the GPS's port; false: nobody was reading it
    virtual void ResumeLiveReading() = 0;

protected:
    ~ReceiverHost() = default;
};
