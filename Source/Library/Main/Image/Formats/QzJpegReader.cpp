#include <vector>

#include "QzImageReaders.h"
#include "QzJpegErrors.h"

// Reads JPEG files, through libjpeg.
namespace qz {

namespace {

struct Decoder {
    jpeg_decompress_struct info{};
    JpegErrors errors;
    jpeg_progress_mgr progress{};

    Decoder() {
        info.err = errors.Manager();
        progress.progress_monitor = [](j_common_ptr common) {
            // A file may hold any number of passes over the picture, and each takes its time however short its data.
            constexpr int mostScans = 200;
            if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number > mostScans)
                common->err->error_exit(common);
        };
    }
    ~Decoder() { jpeg_destroy_decompress(&info); }
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;
};

// Nothing for a number of channels that no colours have, and for more pixels than the file can hold.
std::optional<BaseImage> ImageFor(const jpeg_decompress_struct& info, size_t fileSize) {
    ColorFormat format;
    if (!MayUnpackTo(fileSize, size_t{info.output_width} * info.output_height)) return std::nullopt;
    if (info.output_components != 1 && info.output_components != 3 && info.output_components != 4) return std::nullopt;
    if (info.output_components == 1) {
        SetupColorFormatGray(format);
    } else {
        SetupColorFormatRGB8(format);
    }
    return NewImage(format, info.output_width, info.output_height);
}

// By custom, JPEG files hold CMYK inverted: 255 is no ink.
void ConvertCmykRow(uint8_t* out, const std::vector<uint8_t>& row) {
    for (size_t i = 0; i < row.size(); i += 4, out += 3) {
        const int black = row[i + 3];
        for (int c = 0; c < 3; ++c) out[c] = static_cast<uint8_t>(black * row[i + 2 - c] / 255);
    }
}

// libjpeg's errors jump to the start of this function, so whatever has a destructor belongs to its caller.
bool Decode(Decoder& decoder, std::span<const uint8_t> file, std::vector<uint8_t>& row,
            std::optional<BaseImage>& image) {
    jpeg_decompress_struct& info = decoder.info;
    if (setjmp(decoder.errors.jump)) return false;
    jpeg_create_decompress(&info);
    info.progress = &decoder.progress;
    jpeg_mem_src(&info, file.data(), file.size());
    jpeg_read_header(&info, TRUE);
    if (info.out_color_space == JCS_RGB) info.out_color_space = JCS_EXT_BGR;
    jpeg_calc_output_dimensions(&info);
    image = ImageFor(info, file.size());
    if (!image) return false;

    const bool cmyk = info.output_components == 4;
    if (cmyk) row.resize(size_t{info.output_width} * 4);
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
        uint8_t* const out = image->Row(static_cast<int>(info.output_scanline));
        JSAMPROW target = cmyk ? row.data() : out;
        jpeg_read_scanlines(&info, &target, 1);
        if (cmyk) ConvertCmykRow(out, row);
    }
    jpeg_finish_decompress(&info);
    return true;
}

}  // namespace

std::optional<BaseImage> LoadJpegImage(std::span<const uint8_t> file) {
    if (file.empty() || file[0] != 0xFF) return std::nullopt;
    Decoder decoder;
    std::vector<uint8_t> row;
    std::optional<BaseImage> image;
    if (!Decode(decoder, file, row, image)) return std::nullopt;
    return image;
}

}  // namespace qz
