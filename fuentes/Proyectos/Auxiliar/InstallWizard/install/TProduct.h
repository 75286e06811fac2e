#pragma once
#include <string>
#include <vector>

#include "files/archives/Zip.h"

namespace downloader {

// One file of a product.
struct TProductLink {
    DString url;
    DString installPath;      // "/documents/Maps/..." says where it belongs on a target
    DString name;             // the same file may belong to several products
    TStringNomFitx fileName;  // without folders
    long long size = 0;       // bytes
    bool optional = false;
    bool toDownload = true, toInstall = true;  // not when every target has it

    bool IsArchive() const { return Es_Extension_Zip(fileName); }
    bool IsMapDescription() const { return fileName.es_extension("imp"); }  // small, and never out of date
};

// What the account has bought.
struct TProduct {
    DString name, description;
    int id = 0;
    bool installed = false;  // one of its files is on a target already
    std::vector<TProductLink> links;
};

struct TUserInfo {
    DString name, email;
};

}  // namespace downloader
