#pragma once

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

namespace qz {

// An error manager that makes libjpeg longjmp to `jump` on an error, and print nothing.
struct JpegErrors {
    jpeg_error_mgr manager{};
    std::jmp_buf jump;

    jpeg_error_mgr* Manager() {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr info) {
            std::longjmp(reinterpret_cast<JpegErrors*>(info->err)->jump, 1);  // `manager` comes first
        };
        manager.output_message = [](j_common_ptr) {};
        return &manager;
    }
};

}  // namespace qz
