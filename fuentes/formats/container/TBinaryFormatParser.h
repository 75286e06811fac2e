#pragma once
#include <memory>
#include <string>
#include <vector>

#include "files/TFicheroZKV.h"

class TElementoGPS;
class TFicheroZKVdatos;
struct TRectCoord;

// The container of BWPT and BTRK files: the binary records of many elements, in compressed blocks. With
// attachments it is a multi-file archive whose entry "main.data" holds the blocks. See
// docs/waypoint-files.md.

// InitSave, AddObject for each, EndSave. The file of that name stays as it was until EndSave has succeeded.
class TBinaryFormatParserSave {
public:
    explicit TBinaryFormatParserSave(const TStringNomFitx& file);
    ~TBinaryFormatParserSave();

    // option "/version=N"
    bool InitSave(TElementoGPS& owner, DString& error, const char* options, int count);
    bool AddObject(TElementoGPS& object, DString& error);
    // After a success `error` may hold a note ("@..."): the attachments that aren't stored.
    bool EndSave(DString& error);

private:
    struct State;
    std::unique_ptr<State> state_;
};

// OpenFileRead, InitRead, then ReadObject for each.
class TBinaryFormatParserRead {
public:
    TBinaryFormatParserRead();
    ~TBinaryFormatParserRead();

    bool OpenFileRead(const TStringNomFitx& file, DString& error);
    // the count is not to be trusted
    bool InitRead(TElementoGPS&, DString& error, TRectCoord& extents, int& count);
    bool ReadObject(TElementoGPS& object, DString& error);  // false without a text: there are no more
    bool ReadObjectPuntVol(TElementoGPS& point, DString& error) { return ReadObject(point, error); }

private:
    bool Lee_Block_BWPT(DString& error);

    TFicheroZKV file_;
    TStringNomFitx name_;
    std::vector<unsigned char> bytes_;
    std::unique_ptr<TFicheroZKVdatos> block_;
    int version_ = 0, objectsLeft_ = 0;
};
