#pragma once
#include <array>
#include <functional>
#include <span>
#include <vector>

#include "tracks/TPuntVol.h"

// The points of a track, side by side in one block of any size, without empty slots.
//
// It is used like a VectorQ, but never falls apart into separate objects, and grows without a second copy of
// itself in memory. Every edit takes one pass. Points move when it grows or is edited; their numbers
// (RefElemento) and waypoints follow them. All points have the owner as their parent.
//
// Who changes points directly tells the track afterwards (TeModifique, or `recalcular` and Recalculate).
class PointBlock {
public:
    explicit PointBlock(TElementoGPS* owner) : owner_(owner) {}
    PointBlock(const PointBlock&) = delete;
    PointBlock& operator=(const PointBlock&) = delete;
    ~PointBlock() { Vacia(); }

    int Numero() const { return count_; }
    bool Existe(int i) const { return unsigned(i) < unsigned(count_); }
    TPuntVol& operator[](int i) { return points_[Checked(i)]; }  // throws TXErrorVectoresDG outside
    const TPuntVol& operator[](int i) const { return points_[Checked(i)]; }
    TPuntVol& Last() { return (*this)[count_ - 1]; }
    const TPuntVol& Last() const { return (*this)[count_ - 1]; }
    TPuntVol* begin() { return points_; }
    TPuntVol* end() { return points_ + count_; }
    const TPuntVol* begin() const { return points_; }
    const TPuntVol* end() const { return points_ + count_; }
    std::span<TPuntVol> Block() { return {begin(), end()}; }
    std::span<const TPuntVol> Block() const { return {begin(), end()}; }
    int Busca_Numero(const TElementoGPS* point) const;  // by its address, -1: none of these

    void Num_Maximo(int n, bool = true);  // reserves
    void Compacta(bool = true);           // gives the spare room back

    TPuntVol& Anyade();                         // a new one at the end
    int Anyade(TPuntVol&& point, int at = -1);  // -1, or beyond the end: at the end. Answers its index
    void Insert(int at, std::span<const TPuntVol> copies);  // of another block's points
    void Splice(int at, PointBlock& other);                 // takes all points of the other
    // ... each in front of that own point; ascending
    void Merge(PointBlock& other, std::span<const int> before);

    void Vacia();
    void Elimina(int i) { Erase(i, i + 1); }
    void EliminaUltim() { Elimina(count_ - 1); }
    void ReduceElementosA(int n) { Erase(n, count_); }
    void Erase(int first, int end);                           // `end` stays; both may lie outside
    int EraseIf(const std::function<bool(int index)>& goes);  // by the former indexes; answers how many went
    std::unique_ptr<TPuntVol> Elimina_sinDelete(int i);       // null when there is none

    // ---- What counts in figures ----
    // What the recorder marked invalid counts nowhere, unless it marked all so. A sensor row repeats the
    // place of the row before at an earlier time, or has a wrong date: only its sensors count.
    bool IsFix(const TPuntVol& p) const {
        if (passes_some_over && IsSensorRow(p)) [[unlikely]]
            return false;
        return p.Coord.Rellenado() && (p.Estado.valid_fix || all_fixes_count);
    }
    bool IsSensorRow(const TPuntVol& p) const;
    bool IsInvalidFix(const TPuntVol& p) const { return p.Coord.Rellenado() && !IsFix(p); }
    // As the recorder marked it: files keep such an altitude.
    bool IsAltitudeValid(const TPuntVol& p) const {
        return (p.Estado.valid_fix || all_fixes_count || !p.Coord.Rellenado()) &&
               (p.Estado.valid_altitude || all_altitudes_count);
    }
    // So many points at the start say 0 m until that height is known.
    int UnknownAltitudes(AltitudeSource source) const { return unknown_altitudes[size_t(source)]; }
    bool IsAltitudeUnknown(const TPuntVol& p, AltitudeSource source) const {
        return passes_some_over && IndexOf(p) < size_t(UnknownAltitudes(source));
    }
    bool AltitudeCounts(const TPuntVol& p, AltitudeSource source) const {
        return IsAltitudeValid(p) && !IsAltitudeUnknown(p, source) && !(passes_some_over && IsSensorRow(p));
    }
    float AltitudeOf(const TPuntVol& p, AltitudeSource source) const {  // -999 or less is none
        return AltitudeCounts(p, source) ? p.Altura(source) : TPuntVol::kNoAltitude;
    }
    float AltitudeOf(const TPuntVol& p) const { return AltitudeOf(p, ChosenAltitudeSource()); }
    // Of two points their difference tells how long it took: see timed_by.
    double TimeOf(const TPuntVol& p) const { return (timed_by.empty() ? p : TimedBy(p)).Temps; }
    double TimeAt(int i) const { return TimeOf((*this)[i]); }
    // Whether no step from the one to the other is a break. False when one of them lies outside.
    bool AreJoined(int first, int last) const {
        if (first < 0 || last >= count_) return false;
        while (last > first && points_[last].Estado.joined) last--;
        return last <= first;
    }
    int RowBeside(int i, int steps) const;  // so many on, or back; sensor rows aside. It may lie outside
    int FixBefore(int i, int steps) const;  // so many fixes back, as far as the stretch goes
    int FixBefore(int i) const { return StepEndsAt(i) && IsFix(points_[i - 1]) ? i - 1 : FixBefore(i, 1); }
    int FixAfter(int i, int steps) const;  // ... on, among as many points: fixes still to come change nothing
    int FixAfter(int i) const {
        if (StepEndsAt(i + 1) && IsFix(points_[i + 1])) return i + 1;
        return passes_some_over ? FixAfter(i, 1) : i;
    }
    int FirstFix() const;  // without any: the first point
    int LastFix() const;   // ... the last one

    void Invierte();
    void Rotate(int first);  // that point becomes the first; those before it go to the end

    unsigned Layout() const { return layout_; }  // changes with every edit but appending

private:
    bool StepEndsAt(int i) const { return i > 0 && i < count_ && points_[i].Estado.joined; }
    const TPuntVol& TimedBy(const TPuntVol& p) const;
    size_t IndexOf(const TPuntVol& p) const { return (uintptr_t(&p) - uintptr_t(points_)) / sizeof p; }
    int Checked(int i) const {
        if (!Existe(i)) [[unlikely]]
            Error_Vectores_DG_i(2, 7);
        return i;
    }
    void MakeRoom(int more);
    void Reallocate(int capacity);
    void OpenGap(int at, int size);
    static void Relocate(TPuntVol* from, TPuntVol* to, int count);
    static void Destroy(TPuntVol& point);

    TElementoGPS* owner_;
    TPuntVol* points_ = nullptr;
    int count_ = 0, capacity_ = 0;
    unsigned layout_ = 0;

public:
    // The track's recalculation finds that out.
    bool all_fixes_count = false, all_altitudes_count = false;
    bool passes_some_over = false;           // there are some of these:
    std::array<int, 2> unknown_altitudes{};  // for each AltitudeSource
    std::vector<bool> sensor_rows;           // empty: there are none
    // For each point the one whose time it has: of sensor rows, undated points, and a few at an end that are
    // dated far from the others, that is the one before, or at the start the one after. Empty: all times
    // count.
    std::vector<int> timed_by;
};
