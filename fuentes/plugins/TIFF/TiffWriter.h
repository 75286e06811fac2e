#pragma once
#include "files/io/FileTransaction.h"
#include "plugins/TIFF/TiffFile.h"
#include "plugins/common/Host.h"

// Writes a plain TIFF, row by row from the top. A file of that name stays until Commit has succeeded.
class TiffWriter {
public:
    bool Create(const char* path, const TDatosSaveDibPlugIn& picture);
    int Depth() const { return depth_; }  // of the rows that it takes

    bool Add(const TLinesPlugIn& lines, Progress progress, std::string& error);  // no text after a cancel
    bool Commit(std::string& error);

private:
    void WriteColourMap(const TDatosSaveDibPlugIn& picture);

    FileTransaction transaction_;
    TiffFile file_;
    int depth_ = 0;
    uint32_t width_ = 0, height_ = 0, rowsWritten_ = 0;
};
