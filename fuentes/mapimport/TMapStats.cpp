/*
 * Measures what stages cost and reports it as a tree. Stages fill records through Start, Stop, Add
 * and the function from ForSeries, and Get finds or makes the child that a name stands for. For a
 * report, SumOfChildren folds the children of a record into a temporary one with operator+=, which
 * yields both the totals and the part that no child accounts for. WriteText and WriteXml then go
 * down the tree in parallel ways, handing on a Place with the parent and root that percentages
 * refer to.
 */
#include "mapimport/TMapStats.h"

#include "base/Platform.h"
#include "base/TTemps.h"
#include "files/TFicheroZKV.h"

namespace {

DString Indent(int depth) { return std::string(depth, '\t').c_str(); }
DString Decimal(double value) { return DString().Dsprintf("%.1f", value); }
// A part of 1 in a whole of 4 gives "25.0%". Callers check first that the whole is above zero.
DString Share(double part, double whole) { return Decimal(100 * part / whole) << "%"; }

DString Clock(double seconds) {
    DString text;
    TDifTemps(seconds).A_str_Hora(text, true, true, true, true);
    return text;
}

// As the name of an element it has no blanks or signs.
DString XmlName(const DString& name) {
    // An XML name can't begin with a digit, dot or hyphen, so whatever doesn't start with a letter
    // gets an underscore in front: "2 lanes" becomes "_2_lanes", and an empty name "_".
    std::string plain(name.View());
    std::ranges::replace_if(
        plain, [](unsigned char c) { return !std::isalnum(c) && c != '.' && c != '-'; }, '_');
    return (plain.empty() || !std::isalpha(static_cast<unsigned char>(plain[0])) ? "_" + plain : plain)
        .c_str();
}

template <class T>
void Attribute(DString& text, const char* name, const T& value) {
    // The value goes in unescaped, so names must pass through XmlName before they get here.
    text << " " << name << "=\"" << value << "\"";
}

}  // namespace

TMapStats::TMapStats(const char* name, bool start) : name_(name) {
    if (start) Start();
}

// ---- Measuring

void TMapStats::Start() { startMs_ = GetTickCountAdvD(); }
// Adds to earlier spans, so a stage that runs in several parts pairs each Stop with a Start of its
// own. Ticks are milliseconds.
double TMapStats::Stop() { return seconds_ += (GetTickCountAdvD() - startMs_) / 1000; }
void TMapStats::Start(const TFicheroZKV& file) { startPosition_ = file.PosActual64(); }
// Uses its own starting mark, so bytes and time can be measured over the same stretch without
// disturbing each other.
void TMapStats::Stop(const TFicheroZKV& file) { size_ += file.PosActual64() - startPosition_; }
TMapStats& TMapStats::Add(long long bytes) { return size_ += bytes, *this; }
TMapStats& TMapStats::AddOriginalSize(long long bytes) { return originalSize_ += bytes, *this; }

FuncStats TMapStats::ForSeries() {
    // The function holds a pointer to this record, which must outlive it. The original size is
    // that of the bare packed bits, rounded up to whole bytes: 10 values of 7 bits are 70 bits,
    // (70 + 7) / 8 = 9 bytes. The product is made in 64 bits so that long series don't overflow.
    // For a name that comes again the bytes add up, but width and element count are those of the
    // last call.
    return [this](const char* name, int bits, int count, int bytes) {
        TMapStats& series = Get(name, true).Add(bytes).AddOriginalSize((int64_t{bits} * count + 7) / 8);
        series.SetBits(bits);
        series.SetElements(count);
    };
}

// ---- The tree

TMapStats& TMapStats::Add(const char* name, bool noStart) {
    // Children are held by pointer, so a reference handed out here stays valid when the vector
    // grows.
    return *children_.emplace_back(std::make_unique<TMapStats>(name, !noStart));
}

// A child that exists already doesn't have its clock restarted, whatever noStart says.
TMapStats& TMapStats::Get(const char* name, bool noStart) {
    const auto known =
        std::ranges::find_if(children_, [&](const auto& child) { return child->name_ == name; });
    const bool isNew = known == children_.end();
    TMapStats& child = isNew ? Add(name, noStart) : **known;
    // Adds 1 when this record counts, else 0. A new child takes over the counting, so it spreads
    // to levels made later, while children from before keep their setting.
    child.count_ += counted_;
    child.counted_ |= counted_ && isNew;
    return child;
}

TMapStats& TMapStats::HideIt() { return hidden_ = true, *this; }

// Merges by name down the tree. Sizes and counts add up, width and flags are replaced, and times
// are left alone.
void TMapStats::Copy(const TMapStats& other) {
    size_ += other.size_, originalSize_ += other.originalSize_, count_ += other.count_;
    elements_.sum += other.elements_.sum, bits_.sum = other.bits_.sum;
    summarised_ = other.summarised_, counted_ = other.counted_, hidden_ = other.hidden_;
    for (const auto& child : other.children_) Get(child->name_).Copy(*child);
}

void TMapStats::Tally::Take(long long value) {
    // A least of -1 means that no value has come yet, so values must not be negative. Taking 5 and
    // then 3 leaves sum 8, least 3, most 5.
    sum += value;
    most = std::max(most, value);
    least = least < 0 ? value : std::min(least, value);
}

void TMapStats::operator+=(const TMapStats& other) {
    // A record that doesn't count its uses stands for one; the reports later divide the sums by
    // this number to get averages.
    count_ += other.counted_ ? other.count_ : 1;
    size_ += other.size_, originalSize_ += other.originalSize_, seconds_ += other.seconds_;
    bits_.Take(other.bits_.sum), elements_.Take(other.elements_.sum);
    // Children of the same name fall together, so the sum of several layers shows each of their
    // stages once. Those of a summarised record all go into one child instead, named after that
    // record.
    for (const auto& child : other.children_)
        Get(other.summarised_ ? DString("Total ") << other.name_ : child->name_) += *child;
}

// ---- Reports

TMapStats TMapStats::SumOfChildren(const char* prefix) const {
    // Built afresh for each report and never stored in the tree, so it can't be counted twice.
    TMapStats sum(DString(prefix) << name_);
    for (const auto& child : children_) sum += *child;
    return sum;
}

bool TMapStats::LeavesRemainder(const TMapStats& sum) const {
    // When the children have no time at all they weren't timed, and the difference would say
    // nothing. Sizes are compared in any case: 100 bytes with children of 60 and 30 leave 10.
    return !children_.empty() && (size_ != sum.size_ || (seconds_ != sum.seconds_ && sum.seconds_ != 0));
}

void TMapStats::ToString(DString& text, bool full) const { WriteText(text, {full, 0, nullptr, nullptr}); }

void TMapStats::WriteText(DString& text, const Place& place) const {
    const DString line = DString("\r\n") << Indent(place.depth);
    const auto tally = [&](const Tally& t) {
        // A single record shows its value; one folded from several shows least, average and most,
        // so 4 and 8 give "[4/6.0/8]".
        return count_ < 2 ? DString() << t.sum
                          : DString("[")
                                << t.least << "/" << Decimal(double(t.sum) / count_) << "/" << t.most << "]";
    };
    // Takes a pointer to member, so the same code serves bytes and seconds. The root has neither
    // parent nor root in its Place and so gets no shares.
    const auto shares = [&](const char* what, auto TMapStats::*measure) {
        for (const auto& [whole, name] :
             {std::pair(place.parent, " (Parent): "), std::pair(place.root, " (Total): ")})
            if (whole && whole->*measure > 0)
                text << " %" << what << name << Share(double(this->*measure), double(whole->*measure));
    };
    text << line << name_;
    if (bits_.sum > 0) text << " :: Bits: " << tally(bits_) << " Elements Serie: " << tally(elements_);
    if (count_ >= 2) text << " [Num Elements: " << count_ << "]";
    if (size_) {
        text << line << " Size: " << size_;
        if (originalSize_ > 0 && originalSize_ != size_)
            text << " Original Size: " << originalSize_
                 << " %Compression Ratio: " << Share(double(size_), double(originalSize_));
        shares("Size", &TMapStats::size_);
    }
    if (seconds_ > 0) {
        text << line << " Time: " << Clock(seconds_);
        shares("Time", &TMapStats::seconds_);
    }
    // Serves twice: for the remainder here and as the total after the children.
    const TMapStats sum = SumOfChildren("Total ");
    if (LeavesRemainder(sum)) {
        text << line << " Unknown";
        if (size_ != sum.size_) text << " Size: " << size_ - sum.size_;
        if (seconds_ != sum.seconds_) text << " Time: " << Clock(seconds_ - sum.seconds_);
    }
    // The top record has no root in its Place and becomes the root for all below it.
    const Place below{place.full, place.depth + 1, this, place.root ? place.root : this};
    // A hidden child is left out with its whole subtree, yet the sum still includes it, so the
    // children shown may come to less than the total.
    for (const auto& child : children_)
        if (place.full || !child->hidden_) child->WriteText(text, below);
    // The sum isn't summarised itself, nor are the children folded into it, so this adds no totals
    // of totals.
    if (summarised_ && !children_.empty()) sum.WriteText(text, below);
}

void TMapStats::ToXML(TFicheroZKV& file, bool full) const {
    // The document is put together in memory and written in one go.
    DString text = "<?xml version=\"1.0\" encoding=\"ISO-8859-1\" ?>\r\n";
    WriteXml(text, {full, 0, nullptr, nullptr});
    file.PonTokenBin(text.c_str(), text.strlen());
}

void TMapStats::WriteAttributes(DString& text, const Place& place) const {
    const auto shares = [&](const char* what, auto TMapStats::*measure) {
        for (const auto& [whole, name] : {std::pair(place.parent, "Parent"), std::pair(place.root, "Total")})
            if (whole && whole->*measure > 0)
                Attribute(text, DString(name) << what,
                          Share(double(this->*measure), double(whole->*measure)));
    };
    // A folded record gets three attributes in place of one, such as BitsMin, BitsAverage and
    // BitsMax.
    const auto tally = [&](const char* name, const Tally& t) {
        if (count_ < 2) return Attribute(text, name, t.sum);
        Attribute(text, DString(name) << "Min", t.least);
        Attribute(text, DString(name) << "Average", Decimal(double(t.sum) / count_));
        Attribute(text, DString(name) << "Max", t.most);
    };
    // Such an element is tagged "Total" by WriteXml, so its own name has to be given here.
    if (count_ >= 2) Attribute(text, "Element", XmlName(name_)), Attribute(text, "Count", count_);
    if (size_) {
        Attribute(text, "Size", size_);
        if (originalSize_ > 0 && originalSize_ != size_)
            Attribute(text, "OriginalSize", originalSize_),
                Attribute(text, "CompressionRatio", Share(double(size_), double(originalSize_)));
        shares("Size", &TMapStats::size_);
    }
    if (seconds_ > 0) Attribute(text, "Time", Clock(seconds_)), shares("Time", &TMapStats::seconds_);
    if (bits_.sum > 0) tally("Bits", bits_), tally("NumElements", elements_);
}

void TMapStats::WriteXml(DString& text, const Place& place) const {
    const DString tag = count_ < 2 ? XmlName(name_) : DString("Total");
    text << Indent(place.depth) << "<" << tag;
    WriteAttributes(text, place);
    text << (children_.empty() ? "/>\r\n" : ">\r\n");
    // The tag of a childless element has closed itself above, so nothing may follow it.
    if (children_.empty()) return;
    const Place below{place.full, place.depth + 1, this, place.root ? place.root : this};
    for (const auto& child : children_)
        if (place.full || !child->hidden_) child->WriteXml(text, below);
    const TMapStats sum = SumOfChildren("Total");
    if (summarised_) sum.WriteXml(text, below);
    if (LeavesRemainder(sum)) {
        Attribute(text << Indent(below.depth) << "<Unknown", "Element", XmlName(name_));
        if (size_ != sum.size_) Attribute(text, "Size", size_ - sum.size_);
        if (seconds_ != sum.seconds_ && sum.seconds_ != 0)
            Attribute(text, "Time", Clock(seconds_ - sum.seconds_));
        text << "/>\r\n";
    }
    text << Indent(place.depth) << "</" << tag << ">\r\n";
}
