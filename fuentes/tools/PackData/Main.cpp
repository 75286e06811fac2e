/*
 * Runs the packer that the first argument names, then RefuseUnread on its sources, then Finish.
 * RefuseUnread has to follow the pack function, because it compares the folders with what that
 * function has read.
 */
#include <iostream>

#include "tools/PackData/PackData.h"

int main(int argc, char** argv) {
    if (argc != 5) {
        std::cerr << "PackData PACKER DATA_FOLDER TARGET_FOLDER STAMP_FILE\n";
        return 2;
    }
    try {
        for (const Packer* packer : Packer::All()) {
            if (std::string_view(argv[1]) != packer->name) continue;
            Packing packing(argv[2], argv[3], argv[4]);
            packer->pack(packing);
            for (const Path& source : packer->sources) packing.RefuseUnread(source);
            return packing.Finish() ? 0 : 1;
        }
        std::cerr << "error: there is no packer " << argv[1] << '\n';
    } catch (const std::exception& e) {
        // An exception from the packer skips Finish, so nothing reaches the target folder.
        std::cerr << e.what() << '\n';
    }
    return 1;
}
