#pragma once
#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "drawing/bitmaps/TDibIGyMask.h"

class TValCampo;

// One picture of the cache, or a failed try to read it.
struct TElemDibCache {
    TStringNomFitx clave;  // the file without its extension, unless that is another picture
    TDibIGyMask dib;
    DString nombre;            // without folder and extension
    DString shownName;         // for the user, before its translation; empty until somebody asks
    DString failedExtensions;  // extensions that were tried in vain: ".bmp;"
    bool cargado = false;

    int Memoria_Usada() const;
};

// A symbol that a pack holds.
struct TIndexBMP {
    DString nombre, pack;  // in small letters; the pack with its extension
    DString fichero;       // the name as the pack has it

    int Memoria_Usada() const;
};

// Every small picture that is drawn by name: icons of waypoints and tracks, of map layers and skins, the
// program's own marks.
//
// A picture is read once and lives until the program ends; whoever asks for it gets a pointer and never
// frees it. A file that can't be read is reported once and then answers null. Names are equal whatever their
// letter case, and whatever their extension unless both files are there.
//
// Symbols lie in packs, in the folder "symbols" of the program's data: zip files ("varnogps.zip"), folders of
// such a name, or compiled packs (".vbmp"), which stand in for the zip of their name. "symbols/a.zip/b.png"
// is the symbol b of the pack a.zip. A compiled pack can only be read whole; until then its zip serves single
// symbols.
//
// Any thread may ask. Lists, the compiler and whole packs belong to the main thread.
class TCacheBMP {
public:
    TCacheBMP();
    ~TCacheBMP();
    TCacheBMP(const TCacheBMP&) = delete;
    TCacheBMP& operator=(const TCacheBMP&) = delete;

    // ---- Pictures; null: there is none ----

    // Of a file, also in a pack; without extension it may be a PNG or a BMP. `onlyCached`: if it has been
    // read.
    TDibIGyMask* Carga_DIB_nomfitx(const TStringNomFitx& name, bool onlyCached, bool tell);
    // Of a symbol, from the user's pack or else from any other. A whole path is tried first.
    TDibIGyMask* Carga_DIB_searching(const TStringNomFitx& name, bool tell);
    TDibIGyMask* Carga_DIB_searching(const char* name);
    TDibIGyMask* Carga_DIB_dezip(const char* pack, const char* name);
    // What was read under that very name; empty when its file was bad.
    TDibIGyMask* Carga_DIB_short(const char* name);
    TDibIGyMask* Carga_DIB_symbols_internal(const char* file);
    TDibIGyMask* Carga_DIB_symbols_skins(const char* file);

    TDibIGyMask* Carga_DIB_shortcut();
    TDibIGyMask* Carga_DIB_Tunnel();
    TDibIGyMask* Carga_DIB_PuntTrack();
    TDibIGyMask* Carga_DIB_punt_track_signaled(bool waypoint);  // the mouse is over it
    TDibIGyMask* Carga_DIB_punt_track_selected(bool waypoint);
    // What lies behind a waypoint's symbol: a plain one, or a pin that holds it. Bit 0 of `marks`: selected,
    // bit 1: the mouse is over it; else only with `atRest`.
    TDibIGyMask* Carga_DIB_BkWpt(int marks, bool pin, bool atRest);
    TDibIGyMask* Carga_DIB_StreetArrow(bool reversed);

    TDibIG* GetPenStyleDibId(int style);  // of a line style, in middle size
    TDibIGyMask* GetPenStyleDib(const TStringNomFitx& file);

    // ---- Pictures made by others; the first one of a name stays ----
    TDibIGyMask* Carga_DIB_TDibIG(const TStringNomFitx& name, const TDibIGyMask& dib);
    void SetDIB(const char* name, const TDibIG* dib);

    // ---- Packs ----

    static TStringNomFitx GetFitxZipSymbols(const char* name);  // the zip of that name among the symbols
    void Crea_Index();                    // which symbols the packs hold, once; the first search does it
    void CargaTodoZip(const char* pack);  // reads all its pictures, once
    bool CompilaZIP(const TStringNomFitx& zip, DString& error);  // all pictures must have one size and depth
    bool Explode_Tar_Gz(const TStringNomFitx& file);    // x.zip.tar.gz to x.zip; after a failure never again
    static bool IsPicture(const TStringNomFitx& name);  // packs may hold other files
    // The name for lists, from "index.csv" of its pack, in the user's language. Null when the icon hasn't
    // been read; else it is valid until this thread's next call.
    const char* GetFriendlyName(const TStringNomFitx& icon);
    // The same by the picture that was found for an icon; without one, the icon's own name.
    DString ShownName(const TStringNomFitx& icon, const TDibIG* dib);
    // Receivers' symbols that have no name are shown, but nobody would choose them from a list.
    static bool IsOffered(const DString& shownName) { return shownName.View() != "?"; }
    void Parse_Line_FriendlyName(const DString& line, const TStringNomFitx& pack);

    static void LeeTexturasIDC();  // the line styles that are drawn from pictures

    // ---- Lists for the user to choose from (elements/fields/IconLists.cpp) ----
    // Each adds to the list: a number, the icon's whole path or its bare name, its picture. They answer how
    // far the numbers go.
    int Get_Lista_Iconos_Zip(const char* pack, VectorP<TValCampo>& list, bool withPath);
    int Get_Lista_Iconos_vbmp(const char* pack, VectorP<TValCampo>& list, bool withPath);
    int Get_Lista_Iconos(const char* source, VectorP<TValCampo>& list, bool withPath, bool recent);
    int Get_Lista_Iconos_Wpts(VectorP<TValCampo>& list, bool withPath, bool recent);
    int Get_Lista_Iconos_Pointers(VectorP<TValCampo>& list, bool withPath);
    int Get_Lista_Iconos_PuntTracks(VectorP<TValCampo>& list, bool withPath);
    int Get_Lista_Iconos_Tracks(VectorP<TValCampo>& list, bool withPath);
    int Get_Lista_PenStyles(VectorP<TValCampo>& list, bool withNone);  // empties it first

    int Memoria_Usada();

private:
    // Names, whatever their letter case.
    struct NameHash {
        using is_transparent = void;
        size_t operator()(std::string_view t) const;
    };
    struct NameEqual {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    template <class T>
    using ByName = std::unordered_map<std::string, T, NameHash, NameEqual>;

    // The packs of one symbol, in the order of the index, and what the last search found.
    struct Symbol {
        std::vector<int> entries;  // of `index_`
        std::atomic<TDibIGyMask*> dib = nullptr;
        std::atomic<int> lookedFor = -1;  // SymbolSettings.changes of that time
    };

    bool IsAnotherPicture(std::string_view whole) const;  // under the lock
    TDibIGyMask* Mark(int which);
    TDibIGyMask* Simbolo(std::string_view name);
    TDibIGyMask* FindSymbol(const Symbol& symbol);
    TElemDibCache& Guarda(const TStringNomFitx& key, const char* name);  // under the lock
    void Index(const TStringNomFitx& entry, const TStringNomFitx& pack);
    void Anyade_Dir_Index(const TStringNomFitx& folder);
    void Anyade_Zip_Index(const TStringNomFitx& pack);
    bool LoadCompiled(const TStringNomFitx& pack, const TStringNomFitx& compiled);
    static void FuncReadZipFile(void* cache, const TStringNomFitx& zip, const char* entry, int n,
                                const unsigned char* bytes);
    void FuncReadZipFile2(const TStringNomFitx& zip, const char* entry, int n, const unsigned char* bytes);

    // Held for looking up and storing only, never while a picture is read.
    std::mutex lock_;
    std::condition_variable read_;
    std::unordered_set<std::string, NameHash, NameEqual> reading_;  // by some thread, now

    std::vector<std::unique_ptr<TElemDibCache>> elems_;
    ByName<TElemDibCache*> byKey_;
    std::unordered_map<std::string_view, TElemDibCache*> byName_;  // exactly

    // Never changed once it is there, so it is read without a lock.
    std::mutex indexing_;
    std::atomic<bool> indexed_ = false;
    std::vector<TIndexBMP> index_;
    ByName<Symbol> symbols_;

    std::unordered_set<std::string> packs_;  // loaded whole
    ByName<DString> shown_;                  // by icon
    std::unordered_set<std::string> csv_;    // packs whose names have been read
    bool explodeFailed_ = false;
    std::atomic<TDibIGyMask*> markers_[12] = {};  // the program's own
    std::unique_ptr<TDibIGyMask> reversedArrow_;
};

// There from before `main` until the program's end deletes it.
extern TCacheBMP* CacheBMP;
