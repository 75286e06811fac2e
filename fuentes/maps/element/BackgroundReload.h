#pragma once
#include <memory>

#include "base/TStringNomFitx.h"

class TDibIGformat;

// Reads an image on a thread of its own. Destroying this cancels the read, and never waits for it.
class BackgroundReload {
public:
    BackgroundReload(const TStringNomFitx& path, const DString& options);
    ~BackgroundReload();

    bool Ended() const;
    std::unique_ptr<TDibIGformat> Take(DString& error);  // once it has ended; null: it failed

private:
    struct Job;
    std::shared_ptr<Job> job_;
};
