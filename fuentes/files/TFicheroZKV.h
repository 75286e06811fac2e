#pragma once
#include <bit>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "files/codecs/Compression.h"

class TMonitorProc;
class TTemps;
struct TDifTemps;

// Where the bytes of a file come from and go to: a file on disk, an entry of an archive,
// a transfer. A `TFicheroZKV` owns one and asks it for large blocks; positions may jump.
// It serves one thread at a time.
class ByteSource {
public:
    virtual ~ByteSource() = default;
    virtual long long Tamanyo() = 0;
    // The number of bytes read, fewer than n only at the end; -1 for an error.
    virtual long long Lee(long long pos, void* buf, long long n) = 0;
    // All bytes or false; behind the end the file grows. Sources that are only read leave these two.
    virtual bool Write(long long /*pos*/, const void* /*buf*/, long long /*n*/) { return false; }
    virtual bool Cut(long long /*tam*/) { return false; }
    // Called once. False adds the reason: then nothing was kept. Without `saving` nothing is to be kept.
    virtual bool Cierra(bool saving, DString& error) { return (void)saving, (void)error, true; }
};

// One open file of any kind, for one thread at a time.
//
// Names: a plain file; an entry of an archive ("A/E", "A\E", "A!E" or "A!/E", read only); "http://..." and
// "https://..." (the whole reply); "FTP1:..." through the registered session.
// Numbers in files are little-endian. Text tokens never depend on the locale.
// Saving over an existing file fills NAME.$$$ and moves it over the old one when all is written, so the old
// file stays whole whatever happens before. The destructor saves too, unless a write failed or an exception
// is on its way; only `CierraEx` tells whether it worked.
class TFicheroZKV {
public:
    // The bits of a mode. Everyday ones: 9, 10 read, write text; 17, 18 binary; 20 append binary;
    // 137, 145 change in place; 146 create, reading and writing; 266, 274 safe saving.
    // 1024, 4096, 8192 are accepted and mean nothing.
    enum : int {
        MF_Read = 1,    // an existing file
        MF_Write = 2,   // a new one, or in place of the old one
        MF_Append = 4,  // at the end, created when missing
        MF_Text = 8,    // tokens as text
        MF_Binary = 16,
        MF_InPlace = 128,       // read and write: with MF_Read the content stays, with MF_Write it goes
        MF_Safe = 256,          // on the disk before it takes the old one's place
        MF_Version = 512,       // an int32 stands first: `Version`
        MF_WithoutBom = 16384,  // no byte-order mark
    };

    TFicheroZKV() = default;
    virtual ~TFicheroZKV();
    TFicheroZKV(const TFicheroZKV&) = delete;
    TFicheroZKV& operator=(const TFicheroZKV&) = delete;

    bool Abre(const TStringNomFitx& name, int mode, DString* error = nullptr, TMonitorProc* = nullptr);
    // False: not all could be written, or no file was open. Without `saving` the old file stays, and a new
    // one goes.
    bool CierraEx(bool saving = true, DString* error = nullptr);
    bool Abierto() const { return open_; }
    int Modo() const { return mode_; }
    const TStringNomFitx& Nombre() const { return name_; }
    bool IsFilePersistent() const { return persistent_; }  // can be opened again by its name

    // Size and position, in bytes. The 32-bit forms answer at most 2147483647.
    int FileSize();
    long long FileSize64();
    int PosActual() const;
    long long PosActual64() const { return base_ + (cur_ - start_); }
    bool eof();  // nothing is left to read
    bool Posicionate(int pos) { return Posicionate64(pos); }
    bool Posicionate64(long long pos);  // beyond the end only where one writes: the gap reads as zeros
    bool Skip(long long n) { return Posicionate64(PosActual64() + n); }
    bool SetEndOfFile();  // cuts at the position

    // Blocks; false when not all n bytes were moved. A monitor is started anew, counts every `step` bytes and
    // may cancel.
    bool LeeTokenBin(void* buf, long long n, TMonitorProc* = nullptr, int step = 0);
    bool PonTokenBin(const void* buf, long long n, TMonitorProc* = nullptr, int step = 0);
    long long ReadUpTo(void* buf, long long n);               // as many as there are -> how many
    bool LeeBytesPos(long long pos, void* buf, long long n);  // goes there first
    // From this position to that of the other file.
    bool CopyFileData(TFicheroZKV& target, long long n, TMonitorProc* = nullptr, bool = false);
    // Moves the bytes from `start` to `end` (-1: the end) by `shift`, in blocks. Towards the start, the room
    // left at the end is filled with zeros.
    bool MoveBytesEnd(long long start, long long shift, int block, long long end = -1);

    // Opens the archive that holds this file, at the file's first byte. Negative, and nothing opened, when it
    // is in none or can't be read in place.
    long long GetMultipleFilePos(const TStringNomFitx& name, long long& size);

    static void ComposeStringError(DString& error, int mode, const TStringNomFitx& name,
                                   TMonitorProc* = nullptr);

    // Lines. They come trimmed and in the program's code page.
    // get_linea: the next one that says something, without its comment (";..."), at most max - 1 bytes; "" at
    // the end, and for a line "VOID". It answers the line's number.
    int get_linea(DString& line, int max = -1);
    bool get_linea_CR(DString& line);  // the next one, maybe empty; false at the end
    void Lee_Todo_Str(DString& text);  // the whole rest as it is
    unsigned char fgetc() { return cur_ < end_ ? *cur_++ : FgetcSlowly(); }  // 255 at the end
    void Unget(char c);             // read again first, the last pushed first
    void Unget(const char* text);   // right after a line was read, this is a line too
    bool Lee_BOM();                 // skips a byte-order mark at the start and takes its code page
    bool Guarda_BOM(int codepage);  // only for 65001 and at position 0
    int fprintf(const char* format, ...) __attribute__((format(printf, 2, 3)));  // bytes written, -1

    // Tokens. Binary: numbers in their own width; a text as its length (`LengthWidth` bytes, at most 32767
    // with 2), its bytes and a zero; times as 28 bytes. Text: decimal, floats with one decimal, each followed
    // by `Separador` unless that is 0. `long` has 8 bytes here and 4 in the files, so it isn't taken.
    void SetTokenMode(bool binary);
    TFicheroZKV& operator<<(bool v) { return Set(static_cast<unsigned char>(v)); }
    TFicheroZKV& operator<<(char v);
    TFicheroZKV& operator<<(signed char v) { return Set(v); }
    TFicheroZKV& operator<<(unsigned char v) { return Set(v); }
    TFicheroZKV& operator<<(short v) { return Set(v); }
    TFicheroZKV& operator<<(unsigned short v) { return Set(v); }
    TFicheroZKV& operator<<(int v) { return Set(v); }
    TFicheroZKV& operator<<(unsigned v) { return Set(v); }
    TFicheroZKV& operator<<(long long v) { return Set(v); }
    TFicheroZKV& operator<<(unsigned long long v) { return Set(v); }
    TFicheroZKV& operator<<(float v) { return Set(v); }
    TFicheroZKV& operator<<(double v) { return Set(v); }
    TFicheroZKV& operator<<(const char* v);
    TFicheroZKV& operator<<(const CDString& v) { return PutText(v.c_str(), v.strlen()); }
    TFicheroZKV& operator<<(const TTemps& v);
    TFicheroZKV& operator<<(const TDifTemps& v);
    TFicheroZKV& operator<<(long) = delete;
    TFicheroZKV& operator<<(unsigned long) = delete;
    template <class T>
    TFicheroZKV& operator<<(const T*) = delete;

    // At the end of the file values are 0 and texts empty.
    TFicheroZKV& operator>>(bool& v);
    TFicheroZKV& operator>>(char& v);
    TFicheroZKV& operator>>(signed char& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(unsigned char& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(short& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(unsigned short& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(int& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(unsigned& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(long long& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(unsigned long long& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(float& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(double& v) { return FetchValue(v); }
    TFicheroZKV& operator>>(DString& v);
    TFicheroZKV& operator>>(TTemps& v);
    TFicheroZKV& operator>>(TDifTemps& v);
    TFicheroZKV& operator>>(long&) = delete;
    TFicheroZKV& operator>>(unsigned long&) = delete;

    char Separador = ' ';
    int LengthWidth = 2;
    int Codepage = 0;  // what the file's texts are written in; 0: no conversion, 1: the 8-bit page
    int Version = 0;
    void SetVersion(int version);  // writes it too in a file that begins with one

    // Sees every block before it is written, and may change it; 0 fails the write. Null: disconnected.
    int (*FuncOut)(void* data, char* buf, int n) = nullptr;
    void* OutFunctionData = nullptr;

protected:
    // Takes over a source that is open already; `name` is only for messages.
    void OpenSource(std::unique_ptr<ByteSource> source, int mode, const TStringNomFitx& name = {});
    bool FlushWindow();  // writes what is still to be written

    std::unique_ptr<ByteSource> source_;

private:
    template <class T>
    TFicheroZKV& Set(T v);
    template <class T>
    TFicheroZKV& FetchValue(T& v);
    TFicheroZKV& PutNumber(long long v);
    TFicheroZKV& PutNumber(unsigned long long v);
    TFicheroZKV& PutNumber(double v);
    TFicheroZKV& PutText(const char* t, long long n);
    std::string Word();
    long long TakeInteger();
    double TakeReal();

    std::unique_ptr<ByteSource> FindSource(const TStringNomFitx& name, int mode, DString& error,
                                           TMonitorProc*);
    void MoveWindow(long long pos);
    bool Rellena();  // false: nothing is left to read
    bool Write(const void* p, long long n);
    bool WriteSlowly(const char* p, long long n);
    void NoteWritten(long long n);  // behind the position stand new bytes
    void Fail(const char* reason);
    void PushText(std::string text);
    void DropGivenBack();
    bool RepeatLine(std::string_view t);
    unsigned char FgetcSlowly();
    void SkipMark();
    template <bool withComment>
    bool WholeLine(DString& line, int room);
    int Stretch(std::string_view& t, size_t room, bool upToComment);
    void EndLine(int end);
    bool LineUtf16(DString& line);
    void Deliver(DString& line, std::string_view t);

    // The window: bytes of the file in memory, [start_, end_), with the position at cur_; one may write up to
    // limit_. start_ stands at base_ in the file; [dirty0_, dirty1_) has still to be written.
    unsigned char *start_ = nullptr, *cur_ = nullptr, *end_ = nullptr, *limit_ = nullptr;
    unsigned char *dirty0_ = nullptr, *dirty1_ = nullptr;
    long long base_ = 0;
    FileBuffer window_;

    // Texts pushed back are a window of their own; the file's one waits here meanwhile.
    struct ParkedWindow {
        unsigned char *ini, *cur, *fin, *limit;
        long long base;
    } parked_{};
    std::string givenBack_;
    bool givingBack_ = false;

    std::string gathered_;  // a line that began in an earlier window
    int lines_ = 0;
    // where the text of the last line read began, and where it ended
    long long lineStart_ = -1, linePos_ = 0;

    bool open_ = false, persistent_ = false, mark_ = false, failed_ = false;
    int mode_ = 0, exceptions_ = 0;
    DString reason_;  // of the first failed write
    TStringNomFitx name_;
};

// The parts that run once a number.

inline void TFicheroZKV::NoteWritten(long long n) {
    if (!dirty1_) dirty0_ = dirty1_ = cur_;
    if (cur_ < dirty0_) dirty0_ = cur_;
    cur_ += n;
    if (cur_ > dirty1_) dirty1_ = cur_;
    if (cur_ > end_) end_ = cur_;
}

inline bool TFicheroZKV::Write(const void* p, long long n) {
    if (limit_ - cur_ < n || FuncOut) return WriteSlowly(static_cast<const char*>(p), n);
    if (n) std::memcpy(cur_, p, n);
    NoteWritten(n);
    return true;
}

template <class T>
TFicheroZKV& TFicheroZKV::Set(T v) {
    static_assert(std::endian::native == std::endian::little);
    if (!(mode_ & MF_Text))
        Write(&v, sizeof v);
    else if constexpr (std::is_floating_point_v<T>)
        PutNumber(static_cast<double>(v));
    else if constexpr (std::is_signed_v<T>)
        PutNumber(static_cast<long long>(v));
    else
        PutNumber(static_cast<unsigned long long>(v));
    return *this;
}

template <class T>
TFicheroZKV& TFicheroZKV::FetchValue(T& v) {
    if (mode_ & MF_Text) {
        if constexpr (std::is_floating_point_v<T>)
            v = static_cast<T>(TakeReal());
        else
            v = static_cast<T>(TakeInteger());
    } else if (end_ - cur_ >= static_cast<long long>(sizeof v)) {
        std::memcpy(&v, cur_, sizeof v);
        cur_ += sizeof v;
    } else if (!LeeTokenBin(&v, sizeof v)) {
        v = 0;
    }
    return *this;
}

// Fetches a URL whole; the network room fills it in.
extern std::function<bool(const char* url, FileBuffer& data, int& n, DString& error, TMonitorProc*)> OpenHttp;
