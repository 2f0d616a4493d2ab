/* Where the console has its code: all of it, then all data. */
SECTIONS
{
    . = 0x80100000;
    .text : { *(.text .text.*) }
    .data : { *(.rodata .rodata.* .data .data.* .sdata .sdata.*) }
    .bss : { *(.bss .bss.* .sbss .sbss.* COMMON) }
    /DISCARD/ : { *(.MIPS.abiflags .reginfo .pdr .gnu.attributes .comment .note*) }
}
