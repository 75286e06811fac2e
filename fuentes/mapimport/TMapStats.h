#pragma once
#include <memory>
#include <vector>

#include "base/DString.h"
#include "files/codecs/PacketBits.h"

class TFicheroZKV;

// What making a map took, as a tree of named records: bytes, seconds, and the widths of packed series.
//
// Each stage gets a child and adds to it; the root is written as a text or XML report. One thread at a time.
class TMapStats {
public:
    explicit TMapStats(const char* name, bool start = false);

    // ---- Measuring ----
    void Start();
    double Stop();  // adds the time since Start; all its seconds
    void Start(const TFicheroZKV& file);
    void Stop(const TFicheroZKV& file);  // adds what was written since
    TMapStats& Add(long long bytes);
    TMapStats& AddOriginalSize(long long bytes);  // before compression
    void SetBits(int bits) { bits_.sum = bits; }
    void SetElements(int count) { elements_.sum = count; }
    FuncStats ForSeries();  // gives each named series a child

    // ---- The tree ----
    TMapStats& Add(const char* name, bool noStart = false);  // a new child
    TMapStats& Get(const char* name, bool noStart = false);  // the first of that name, or a new one
    // True: each Get counts in the child. False: the reports add the total of the children.
    void SumarizeIt(bool counted) { (counted ? counted_ : summarised_) = true; }
    TMapStats& HideIt();  // only in full reports
    void Copy(const TMapStats& other);
    void operator+=(const TMapStats& other);

    // ---- Reports ----
    void ToString(DString& text, bool full) const;  // appends
    void ToXML(TFicheroZKV& file, bool full) const;

    long long Size() const { return size_; }

private:
    struct Tally {
        long long sum = 0, least = -1, most = -1;
        void Take(long long value);
    };
    struct Place {
        bool full;
        int depth;
        const TMapStats *parent, *root;
    };

    TMapStats SumOfChildren(const char* prefix) const;
    bool LeavesRemainder(const TMapStats& sum) const;
    void WriteText(DString& text, const Place& place) const;
    void WriteXml(DString& text, const Place& place) const;
    void WriteAttributes(DString& text, const Place& place) const;

    DString name_;
    std::vector<std::unique_ptr<TMapStats>> children_;
    bool summarised_ = false, counted_ = false, hidden_ = false;
    double seconds_ = 0, startMs_ = 0;
    long long size_ = 0, originalSize_ = 0, startPosition_ = 0;
    int count_ = 0;
    Tally bits_, elements_;
};
