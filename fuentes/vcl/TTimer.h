#pragma once
#include <wx/timer.h>

#include "vcl/TControl.h"

// Raises OnTimer again and again. Set the interval before starting it.
class TTimer : public wxTimer, public TControl {
public:
    class TEnabledMng {
    public:
        explicit TEnabledMng(TTimer& timer) : timer_(timer) {}
        TEnabledMng& operator=(bool runs);
        TEnabledMng& operator=(const TEnabledMng& o) { return *this = o.runs_; }
        operator bool() const { return runs_; }

    private:
        TTimer& timer_;
        bool runs_ = false;
    };
    class TIntervalMng {  // in milliseconds; a running timer begins to count anew
    public:
        explicit TIntervalMng(TTimer& timer) : timer_(timer) {}
        TIntervalMng& operator=(int ms);
        TIntervalMng& operator=(const TIntervalMng& o) { return *this = o.ms_; }
        operator int() const { return ms_; }

    private:
        TTimer& timer_;
        int ms_ = 1000;
    };

    explicit TTimer(TControl* = nullptr) : TControl(nullptr) {}
    TvclObject* Creat(TControl* parent) override;
    void Notify() override { DoEvent(eOnTimer); }

    TEnabledMng Enabled{*this};
    TIntervalMng Interval{*this};
    TOnEventMng OnTimer{this, eOnTimer};
};
