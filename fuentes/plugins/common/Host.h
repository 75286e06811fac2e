#pragma once
#include <algorithm>
#include <string>
#include <string_view>

#include "plugins/Include_DLL_PlugInMapas.h"

// The host's channels as a plug-in uses them. Every record and callback may be null.

inline void SetText(TStringPlugIn* channel, const std::string& text) {
    if (channel && channel->FuncCallbackSetString) channel->FuncCallbackSetString(channel, text.c_str());
}

// Gives the reason, and answers false.
inline bool Fail(TStringPlugIn* err, const std::string& reason) {
    SetText(err, reason);
    return false;
}

inline bool Fail(std::string& error, std::string reason) {
    error = std::move(reason);
    return false;
}

inline std::string WithFile(const std::string& reason, const std::string& path) {
    return reason + " (" + path + ")";
}

// Progress in steps of any size and number; the host hears of some thousand of them at most.
class Progress {
public:
    explicit Progress(TMonitorProcessPlugIn2* monitor) : monitor_(monitor) {}

    void Text(const char* text) { Call(PLUGIN_PROGRESS_Text, reinterpret_cast<intptr_t>(text)); }
    bool Cancelled() { return Call(PLUGIN_PROGRESS_Cancelled, 0) != 0; }

    void Start(int64_t steps) {
        unit_ = steps / INT32_MAX + 1;
        batch_ = std::max(steps / kReports, unit_);
        pending_ = 0;
        Call(PLUGIN_PROGRESS_Start, steps / unit_);
    }

    // False: the user has cancelled.
    bool Advance(int64_t steps = 1) {
        pending_ += steps;
        if (pending_ < batch_) return true;
        Call(PLUGIN_PROGRESS_Advance, pending_ / unit_);
        pending_ %= unit_;
        return !Cancelled();
    }

private:
    static constexpr int64_t kReports = 2000;

    int Call(int code, intptr_t value) {
        return monitor_ && monitor_->FuncMonitor ? monitor_->FuncMonitor(monitor_, code, value) : 0;
    }

    TMonitorProcessPlugIn2* monitor_;
    int64_t unit_ = 1, batch_ = 1, pending_ = 0;
};

// Takes the layers, elements and points of a vector map to the host.
class VectorSink {
public:
    explicit VectorSink(TReadVectorMapPlugIn& host) : host_(host) {}

    void Layer(TLineAttributesPlugIn layer) {
        if (host_.NewLayer) host_.NewLayer(&host_, &layer);
    }
    // Points and islands belong to the last element.
    void Element(TLineAttributesPlugIn element) {
        line_ = host_.NewLine ? host_.NewLine(&host_, &element) : -1;
    }
    void Point(TVectorPointPlugIn point, bool last) {
        if (host_.NewPoint) host_.NewPoint(&host_, line_, &point, last);
    }
    void Island() {
        if (host_.NewIsland && line_ >= 0) host_.NewIsland(&host_, line_);
    }
    void Restriction(TLineRestrictionsPlugIn restriction) {
        if (host_.NewRestriction) host_.NewRestriction(&host_, &restriction);
    }

private:
    TReadVectorMapPlugIn& host_;
    int line_ = -1;
};

// The layer table that the host's configuration text names, else `standard` below the program's "plugins".
inline std::string LayerTablePath(const char* programFolder, const char* configuration,
                                  const char* standard) {
    constexpr std::string_view kKey = "layers_config=";
    std::string_view named = configuration ? configuration : "";
    const size_t start = named.find(kKey);
    named = start == named.npos ? "" : named.substr(start + kKey.size());
    named = named.substr(0, named.find("@@"));
    if (!named.empty()) return std::string(named);
    return std::string(programFolder ? programFolder : ".") + "/plugins/" + standard;
}

// The calibration text of a vector file in degrees.
inline std::string VectorCalibration(const std::string& path, const std::string& datum) {
    return "VarnoGPS MAP File\r\n<Header>\r\nVersion=2\r\nVerVarnoGPS=6.2.n\r\n"
           "Projection=1,Lat/Long,\r\nProjectionToView=2,Mercator\r\nCoordinates=0\r\n"
           "Datum=" +
           datum + "\r\n</Header>\r\n<Map>\r\nVectorMap=" + path +
           "\r\nScaleMpix=1\r\nBitmapWidth=-1\r\nBitmapHeight=-1\r\n</Map>\r\n<Calibration>\r\n"
           "P0=-1.00000000,-1.00000000,00M,0.00000000,0.00000000\r\n"
           "P1=-1.00000000,-1.00000000,00M,0.00000000,0.00000000\r\n</Calibration>\r\n";
}
